/** Editing fill and stroke. */
export { default as ColorBlock } from './colour-block.vue';
export { default as ColorInput } from './colour-input.vue';
export { default as ColorPalette } from './colour-palette.vue';
export { default as ColorPalettePanel } from './colour-panel.vue';
export { default as FillStrokeStyleBase } from './fill-stroke-style-base.vue';
export { default as FillStyle } from './fill-style.vue';
export { default as LineStyle } from './line-style.vue';
