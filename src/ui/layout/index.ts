export { default as ProcessingHeaderLayout } from './processing-header-layout.vue';
export { default as QarroSelect } from './qarro-select.vue';
export { default as RightSideBarLayout } from './right-side-bar-layout.vue';
export { default as StatePanel } from './state-panel.vue';
export { default as KvxTag } from './tag.vue';
export { default as XTipsContent } from './tips-content.vue';
