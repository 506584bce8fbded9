export { createDiscreteModalApi } from './discrete-api';
export { default as KvxModalNew } from './kvx-modal.vue';
export { useKvxDialog, useKvxModal } from './modal-api';
export { default as KvxModalProvider } from './modal-provider.vue';
export { HEADER_TITLE_ALIGN, MODAL_FOOTER_TYPE, MODAL_TYPE, ModalApiInjectionKey } from './types';
export type { FooterButton, ModalApi, ModalOptions, ModalRecord } from './types';
export { default as WidgetDialogConfirm } from './widget-dialog-confirm.vue';
export { default as WidgetPopconfirm } from './widget-popconfirm.vue';
export { hasOpenDialog, hasOpenMenu, isTakenByWindow, useHintEscape } from './use-escape';
