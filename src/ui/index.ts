/**
 * The component kit, the product's face.
 *
 * A page's entry calls `localization.setup()`, installs the result and `kvxUI`, and mounts its root component inside
 * `PageTemplate`. Colours, sizes and type come from `tokens.css`, icons from `icons/glyphs.ts`.
 * `npx vite --open /kit/kit.html` shows every control in every state.
 */
export * from './form';
export * from './icons';
export * from './inputs';
export * from './layout';
export * from './modal';
export * from './page';
export { kvxUI } from './registry';
export * from './toolbar';
export { labelText } from './translate';
export * from './widgets';
