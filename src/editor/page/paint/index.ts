/** Editing fill and stroke. */
export { default as ColorBlock } from './color-block.vue';
export { default as ColorInput } from './color-input.vue';
export { default as ColorPalette } from './color-palette.vue';
export { default as ColorPalettePanel } from './color-palette-panel.vue';
export { default as FillStrokeStyleBase } from './fill-stroke-style-base.vue';
export { default as FillStyle } from './fill-style.vue';
export { default as LineStyle } from './line-style.vue';
