import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useEditorStore } from '../stores/editor-store';

// What the project's reactions to its canvases have in common.

/** A burst of changes costs one reaction: so long they are collected, in milliseconds. */
export const SHORT = 150;
export const LONG = 1000;

const CANVAS_THUMBNAIL_DELAY = 5000;

export const refreshCanvasThumbnail = ({ id }: QCanvas): void =>
  useEditorStore().setCanvasThumbnailsDirty([id], { delay: CANVAS_THUMBNAIL_DELAY });

/** While something is edited inside an element, what happens on the canvas is not yet a change of the document. */
export function ableToSyncCloudStorage({ emitAction = '' }: { emitAction?: string } = {}): boolean {
  const { opMode, subOpMode } = useEditorStore();
  if (opMode === EDIT_MODE.BITMAP_MASK || subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT) return emitAction === 'add';
  if (subOpMode === SUB_EDIT_MODE.TEXT_EDIT) return emitAction === 'add' || emitAction === 'remove';
  return true;
}
