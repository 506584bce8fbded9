import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { forgetOwnFile } from './own-file';
import type { DeviceBlock, ProjectDocument, WriteEntry } from './project-document';

/** What an opened document holds of areas that have no store in this view: it goes back into the file as it came. */
interface KeptBlocks {
  extId: string;
  extName?: string;
  device: DeviceBlock;
  canvases: Map<string, Partial<CanvasRecord>>;
  members: Record<string, unknown>;
}

const KNOWN_MEMBERS = new Set([
  'canvasId',
  'canvas',
  'extId',
  'extName',
  'device',
  'version',
  'created',
  'modify',
  'ua',
  'meta',
  'cover',
  'minRequiredVersion',
]);
const CANVAS_MEMBERS = new Set(['id', 'title', 'layerData', 'groupData', 'displays', 'extendInfo']);
const CANVAS_INFO = new Set(['version', 'rulerPluginData', 'gridOptions']);

const without = (record: object, known: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !known.has(key)));

/** What other versions have added to a document. */
export const unknownMembers = (document: object): Record<string, unknown> => without(document, KNOWN_MEMBERS);

interface Memory {
  /** As it was read or written last. */
  latestJson?: ProjectDocument;
  hasSaved: boolean;
  created?: number;
  meta?: WriteEntry[];
  kept?: KeptBlocks;
  /** The document as the live canvases gave it when the project was opened or last saved. */
  unchanged?: ProjectDocument;
  /** It exists nowhere else: it came back after a crash, or what it was opened from is gone. */
  isOnlyHere: boolean;
}

const blank = (): Memory => ({ hasSaved: false, isOnlyHere: false });

/** What the view remembers of its one project's document. */
export const opened = blank();

/** Until the view has saved, the history of who has written it follows the document. */
export function noteDocument(document: ProjectDocument): void {
  opened.latestJson = document;
  if (opened.hasSaved) return;
  const { version, modify, ua } = document;
  opened.created = document.created;
  const written = { version, date: modify ?? Date.now(), ua: ua ?? navigator.userAgent };
  opened.meta = [...[document.meta ?? []].flat(), written];
}

export function keepBlocks(document: ProjectDocument): void {
  const { extId = '', extName, device, canvas = [] } = document;
  opened.kept = {
    extId,
    extName,
    device: device ?? { id: '', power: 0, materialList: [], materialTypeList: [] },
    canvases: new Map(
      canvas.map(record => [
        record.id,
        { ...without(record, CANVAS_MEMBERS), extendInfo: without(record.extendInfo ?? {}, CANVAS_INFO) },
      ]),
    ),
    members: unknownMembers(document),
  };
}

/** What has an owner now isn't kept here any more: it would come back after the user has thrown it away. */
export function forgetCanvasMember(name: string): void {
  for (const record of opened.kept?.canvases.values() ?? []) delete record[name];
  for (const record of opened.latestJson?.canvas ?? []) delete record[name];
}

/** Elements that had to get ids of their own take copies of the settings of those whose ids they had. */
export function copyElementSettings(canvasId: string, renewed: readonly { id: string; formerId: string }[]): void {
  const displays = opened.kept?.device.data?.get?.(canvasId)?.displays;
  if (!(displays instanceof Map)) return;
  for (const { id, formerId } of renewed)
    if (displays.has(formerId)) displays.set(id, cloneDeep(displays.get(formerId)!));
}

/** From now on the project counts as changed when it differs from this. */
export function noteUnchanged(document: ProjectDocument, isOnlyHere = false): void {
  opened.unchanged = document;
  opened.isOnlyHere = isOnlyHere;
}

/** Closing the project without a question would throw away the last copy. */
export function noteOnlyHere(): void {
  opened.isOnlyHere = true;
}

export function forgetDocument(): void {
  for (const key of Object.keys(opened)) delete opened[key as keyof Memory];
  Object.assign(opened, blank());
  forgetOwnFile();
}
