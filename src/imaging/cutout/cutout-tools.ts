import { reactive } from 'vue';
import type { ErasingTool } from '../tools/erasing-tools';

const defaultTools = () => ({
  /** What the brush does to the AI's mask. */
  currentSel: undefined as 'erase' | 'restore' | undefined,
  /** Diameter in pixels of the page, and the part of it that is painted fully, in percent. */
  eraseSize: 10,
  hardness: 1,
  currentManualTool: 'magicWand' as ErasingTool,
  /** Tolerance of the wand, diameter of the eraser. */
  values: { magicWand: 40, eraser: 40 },
  isContinuous: true,
});
export const tools = reactive(defaultTools());
let areKept = false;

/** A cut-out has come to something: the next one begins with the same tools. */
export function keepTools(): void {
  areKept = true;
}

/** Nothing has come of it. */
export function leaveTools(): void {
  if (!areKept) Object.assign(tools, defaultTools());
}
