import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { NO_IDS } from '@/canvas/model/check-record';
import { isPlainRecord } from '@/canvas/model/deep-copy';
import type { ElementRecord } from '@/canvas/model/record';
import type { CanvasParameters } from '../processing-data-source';
import type { ProjectDocument } from './project-document';

const recordsOf = (table: unknown) =>
  isPlainRecord(table)
    ? Object.fromEntries(Object.entries(table).filter(([, entry]) => isPlainRecord(entry)))
    : undefined;

/** Other programs may have written an element alone, or a table of elements. */
function elementsOf(displays: unknown): ElementRecord[] {
  if (Array.isArray(displays)) return displays.filter(isPlainRecord);
  if (displays instanceof Map) return elementsOf([...displays.values()]);
  if (!isPlainRecord(displays)) return [];
  return typeof displays.type === 'string' ? [displays] : elementsOf(Object.values(displays));
}

/** Elements whose id one of another canvas has get their own: the recovery folder holds one picture for each id. */
function renewIds(displays: ElementRecord[], taken: ReadonlySet<unknown>, settings: unknown): ElementRecord[] {
  return displays.map(record => {
    if (!record.id || !taken.has(record.id)) return record;
    const id = crypto.randomUUID();
    if (settings instanceof Map && settings.has(record.id)) settings.set(id, settings.get(record.id));
    return { ...record, id };
  });
}

/**
 * A document from outside with canvases that the editor can hold. Each gets an id of its own: of two with the same one,
 * the second would take the first one's place.
 */
export function checkCanvases(document: ProjectDocument): ProjectDocument {
  if (!Array.isArray(document.canvas)) return document;
  const parameters: unknown = document.device?.data;
  const settings = parameters instanceof Map ? (parameters as Map<string, CanvasParameters>) : undefined;
  const canvasIds = new Set(NO_IDS);
  const elementIds = new Set<unknown>(NO_IDS);
  const stored = (document.canvas as unknown[]).filter(isPlainRecord);
  // A project without any canvas could be neither shown nor drawn on.
  if (!stored.length) stored.push({});
  const canvas = stored.map((given, index) => {
    const known = String(given.id ?? '');
    const id = known && !canvasIds.has(known) ? known : crypto.randomUUID();
    canvasIds.add(id);
    if (id !== known && settings?.has(known)) settings.set(id, cloneDeep(settings.get(known)!));
    const displays = renewIds(elementsOf(given.displays), elementIds, settings?.get(id)?.displays);
    for (const display of displays) elementIds.add(display.id);
    return {
      ...given,
      id,
      title: String(given.title ?? `{panel}${index + 1}`),
      layerData: recordsOf(given.layerData),
      groupData: recordsOf(given.groupData),
      displays,
    } as CanvasRecord;
  });
  return { ...document, canvas };
}
