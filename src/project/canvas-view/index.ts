export { default as QCanvasView, type UnitData } from './q-canvas.vue';
export { default as ZoomControl, type ZoomOption } from './zoom-control.vue';
