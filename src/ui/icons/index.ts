export { glyphs } from './glyphs';
export type { IconName } from './glyphs';
export { placeIconSprite } from './sprite';
export { default as SvgIcon } from './svg-icon.vue';
