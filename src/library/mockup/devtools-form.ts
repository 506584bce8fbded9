/*
 * Keeps the developers' preview settings in the browser's storage, so they survive a reload, and
 * translates them into the options that the preview takes.
 */
import { useStorage } from '@vueuse/core';
import type { PreviewOptions } from './preview';

/** What developers try out in the preview. */
export const mockupDevtoolsFormData = useStorage('MOCKUP-DEVTOOLS-FORM', {
  useDisplacement: true,
  displacementStrength: 10,
  isMultiplyBlendMode: false,
  modelTint: '#ffffff',
});

/**
 * Switching displacement off is expressed as strength 0. The stored strength stays untouched and
 * returns when it is switched on again.
 */
export function getMockupUpdatePreviewOpts(): PreviewOptions {
  const { useDisplacement, displacementStrength, isMultiplyBlendMode, modelTint } = mockupDevtoolsFormData.value;
  return { displacementStrength: useDisplacement ? displacementStrength : 0, isMultiplyBlendMode, modelTint };
}
