export { provideEditPanels } from './edit-panels';
export { default as FloatingPanel } from './floating-panel.vue';
