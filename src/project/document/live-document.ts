import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getProjectShot } from '../canvas-pictures';
import { QCanvasManager } from '../canvases/registry';
import { isOwnFileGone } from './own-file';
import type { DeviceBlock, ProjectDocument } from './project-document';
import { getDeviceData, toJson } from './build';
import { contentOf } from './canvas-part';
import { hasChanged, hasRegrouped } from './changes';
import { neighbours } from '../neighbours';
import { flushProjectStatus } from '../project-status';
import { useEditorState } from '../stores/editor-state';
import type { CanvasEntry } from '../stores/editor/state';
import { useProcessingParamStore } from '../stores/processing-param-store';
import { useProjectState } from '../stores/project-state';
import { tellTab } from '../tell-tab';

export const visibleCanvases = (): CanvasEntry[] => useEditorState().canvasList.filter(({ hidden }) => !hidden);

const partsOf = (canvases: readonly CanvasEntry[]) => {
  const { ext, dataSource } = neighbours.device;
  const schemes = useProcessingParamStore().localParamSchemeList;
  return [useEditorState().currentId, canvases, ext, dataSource, schemes] as const;
};

/** The document of some canvases as they are now. */
export const buildDocument = (canvases: readonly CanvasEntry[], cover?: string): ProjectDocument =>
  toJson(...partsOf(canvases), cover);

/**
 * What that document would say of the machine, without reading whole canvases: the recovery copy needs it once a second
 * while the user works.
 */
export function buildDeviceBlock(canvases: readonly CanvasEntry[]): DeviceBlock {
  const [, , ext, dataSource, schemes] = partsOf(canvases);
  const contents = canvases.flatMap(({ id }) => contentOf(id) ?? []);
  return getDeviceData(ext, dataSource, contents, schemes);
}

/** The document of one canvas, also of a hidden one. */
export const buildCanvasDocument = (canvasId: string, cover?: string): ProjectDocument =>
  buildDocument(
    useEditorState().canvasList.filter(({ id }) => id === canvasId),
    cover,
  );

/** False while a file is still being read, and for one that can't be opened: saving would write nothing over it. */
export function isProjectOpen(): boolean {
  const { projectLoading, isProjectFileError } = useProjectState();
  return !projectLoading && !isProjectFileError && visibleCanvases().length > 0;
}

/** Whether anything would be lost if the project were closed now. */
export function isProjectChanged(): boolean {
  if (!isProjectOpen()) return false;
  const canvases = visibleCanvases();
  const elements = canvases.flatMap(({ id }) => QCanvasManager.getCanvas(id)?.getInteractiveElements() ?? []);
  if (neighbours.batchTemplate.hasChanged?.() || hasRegrouped(elements)) return true;
  return hasChanged(...partsOf(canvases));
}

/** The same for any project. One in the cloud is compared with what lies there, and one without its file is all there is. */
export async function hasUnsavedChanges(): Promise<boolean> {
  const hasLatest = isProjectOpen() ? await neighbours.cloud.hasLatest?.() : undefined;
  if (hasLatest !== undefined) return !hasLatest;
  return isProjectChanged() || (isProjectOpen() && (await isOwnFileGone()));
}

const LONGEST_SHOT = 15_000;

/** A project can be saved without its picture, and never waits for it for ever. */
export async function takeCover(): Promise<string | undefined> {
  try {
    return (await Promise.race([getProjectShot(), delay(LONGEST_SHOT)])) ?? undefined;
  } catch (error) {
    logger.warn('=> project cover', error);
    return undefined;
  }
}

/** Settles when the tab bar knows whether there is something to save, edits of the last moment included. */
export async function reportProjectStatus(): Promise<void> {
  const { projectID: id } = useProjectState();
  flushProjectStatus();
  await tellTab({ id, isChanged: await hasUnsavedChanges() });
}
