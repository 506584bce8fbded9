export type { KvxFormEntry } from './kvx-form-types';
export { default as KvxForm } from './kvx-form.vue';
export { default as KvxSetting } from './kvx-setting.vue';
export type { FormHandler, FormItemRecord, FormRules, FormValues } from './types';
export { default as XForm } from './x-form.vue';
