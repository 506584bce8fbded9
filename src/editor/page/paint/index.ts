/** Editing fill and stroke. */
export { default as FillStyle } from './fill-style.vue';
export { default as LineStyle } from './line-style.vue';
