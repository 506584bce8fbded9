/*
 * Serves two separate jobs. For missing fonts it opens one dialog, collects a promise for each
 * request and settles them together with the chosen mode. For single-line texts it takes pictures
 * of the texts on the canvas, traces the middle of their strokes and hands the paths back to the
 * same canvas.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { LossFontProcessMode } from '@/fonts';
import { createPromiseHandler } from '@/platform/async';
import { logger } from '@/platform/logger';
import { QCanvasManager } from '../canvases/registry';
import { exitCanvasAllEditing } from './editor/modes-and-selection';

export { LossFontProcessMode };
type Answer = ReturnType<typeof createPromiseHandler<LossFontProcessMode>>;

/** The dialog about fonts that a project needs and this computer lacks, and texts drawn as single lines. */
export const useFontStore = defineStore('fontStore', () => {
  const lossFontsVisible = ref(false);
  const lossFonts = ref<string[]>([]);
  const lossFontsProcessMode = ref<LossFontProcessMode>(LossFontProcessMode.REPLACE_FONT);
  // Requests that still wait for the user. Several may share the one dialog, and a single
  // confirmation answers them all.
  const lossFontsPromises = shallowRef<Answer[]>([]);
  const lossFontsUseLegacy = ref(false);

  function updateLossFontsVisible(change: {
    visible: boolean;
    lossFonts?: Iterable<string>;
    useLegacy?: boolean;
  }): void {
    // Without a new list the old one stays, so the dialog can be hidden with visible alone.
    // useLegacy isn't kept that way: leaving it out sets it to false.
    if (change.lossFonts) lossFonts.value = [...change.lossFonts];
    lossFontsVisible.value = change.visible;
    lossFontsUseLegacy.value = change.useLegacy ?? false;
  }

  /** Gives the user's decision. */
  function openLossFontsModal(request: {
    useLegacy?: boolean;
    lossFonts: Iterable<string>;
  }): Promise<LossFontProcessMode> {
    const answer = createPromiseHandler<LossFontProcessMode>();
    // A new array, because the shallow ref wouldn't notice a push.
    lossFontsPromises.value = [...lossFontsPromises.value, answer];
    updateLossFontsVisible({ visible: true, ...request });
    return answer.promise;
  }

  // Answers with the mode chosen at this moment, so the mode must be updated first. Emptying the
  // list keeps later confirmations from touching settled requests; hiding the dialog is a separate
  // call.
  function confirmLossFontsModal(): void {
    for (const { resolve } of lossFontsPromises.value) resolve(lossFontsProcessMode.value);
    lossFontsPromises.value = [];
  }

  function updateLossFontsProcessMode(mode: LossFontProcessMode): void {
    lossFontsProcessMode.value = mode;
  }
  function updateLossFontsPromises(answers: Answer[]): void {
    lossFontsPromises.value = answers;
  }
  function updateLossFontsUseLegacy(useLegacy: boolean): void {
    lossFontsUseLegacy.value = useLegacy;
  }

  /** One path along the middle of the strokes, or nothing. */
  async function genSingleLineText(
    imageData: ImageData,
    { params = { aberrationThreshold: 125 } }: { params?: { aberrationThreshold?: number } } = {},
  ): Promise<string> {
    const result = await QCanvasManager.genCenterTrace([imageData], params);
    // The word 'cancel' has to be ruled out before indexing, since its first element would be the
    // letter 'c' and pass for a path. One picture went in, so only the first result counts.
    return !result || result === 'cancel' ? '' : (result[0] ?? '');
  }

  async function singleLineText(): Promise<void> {
    // Comes before the pictures are taken, so that they aren't made in the middle of an edit.
    exitCanvasAllEditing();
    const { canvas } = QCanvasManager;
    if (!canvas) return;
    const shots = await canvas.textScreenShotToSingleLine();
    const results = await Promise.all(
      shots.map(async ({ imageData, id, scale, padding }) => {
        // Caught for each text, because one rejection would make Promise.all drop the results of
        // all the others.
        try {
          return { path: await genSingleLineText(imageData), id, scale, padding };
        } catch (error) {
          logger.warn('genSingleLineText failed:', error);
          return undefined;
        }
      }),
    );
    canvas.addSingleLineTextToVp(results.filter(result => result !== undefined));
  }

  return {
    lossFontsVisible,
    lossFonts,
    lossFontsProcessMode,
    lossFontsPromises,
    lossFontsUseLegacy,
    openLossFontsModal,
    updateLossFontsVisible,
    confirmLossFontsModal,
    updateLossFontsProcessMode,
    updateLossFontsPromises,
    updateLossFontsUseLegacy,
    genSingleLineText,
    singleLineText,
  };
});
