export { coverDrawing } from './cover-drawing';
export { default as QCanvasView, type UnitData } from './q-canvas.vue';
export { useUnitData } from './use-unit-data';
export { default as ZoomControl } from './zoom-control.vue';
export { nextZoom } from './zoom-step';
