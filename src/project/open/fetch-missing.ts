import { once } from 'lodash-es';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { logger } from '@/platform/logger';
import { getLocalUToken } from '@/platform/services/environment';
import { UploaderService } from '@/platform/services/object-storage';
import { useAssetsStorage } from '@/recovery/assets-storage';
import { inParallel } from '@/recovery/in-parallel';
import { ResourceReader } from '@/recovery/resource-reader';
import { isRemoteResource, lacksContent } from '@/recovery/resource-rules';
import { QCanvasManager } from '../canvases/registry';
import { visibleCanvases } from '../document/live-document';
import { neighbours } from '../neighbours';
import { tellInkless, tellUnreadable } from '../tell-missing';
import { useProjectState } from '../stores/project-state';

// The storage of My Space may refuse a picture when its project is opened. The project is shown without it, and whatever is
// saved meanwhile has the picture's address in its place.

const MOST_AT_ONCE = 10;

type Inked = { id: string; extraChannels?: unknown };

/** Objects have another address than the service that keeps them. It tells that to whoever is signed in. */
async function findStorage(): Promise<string | undefined> {
  const token = getLocalUToken();
  if (!token) return undefined;
  const { host } = await UploaderService.getToken(token, 'kvx-cloud-storage');
  return `https://${host}`;
}

const makeReader = async (canvases: readonly QCanvas[]): Promise<ResourceReader> => {
  const assets = await useAssetsStorage().handleGetAssetsData(canvases.map(({ id }) => id));
  const storage = await findStorage().catch((error: unknown) => logger.warn('=> storage', error));
  return new ResourceReader(useProjectState().projectID, assets, [storage], { asFiles: true });
};

/** A storage that answers at all has done so by then, in milliseconds. */
const PATIENCE = 2000;

/** Tries once more to get what an opened project lacks: from the user's own storage, and from nowhere else. */
export async function fetchMissing(): Promise<void> {
  const canvases = visibleCanvases().flatMap(({ id }) => QCanvasManager.getCanvas(id) ?? []);
  const tell = () => {
    const unreadable = canvases.flatMap(({ unreadableRecords }) => unreadableRecords);
    if (unreadable.some(lacksContent)) tellUnreadable(unreadable);
    const inkless = findInkless(canvases);
    if (inkless.length) tellInkless(inkless);
  };
  // Meanwhile nobody may make the project as if it were whole.
  const timer = setTimeout(tell, PATIENCE);
  try {
    await fetchFor(canvases);
  } finally {
    clearTimeout(timer);
    tell();
  }
}

const findInkless = (canvases: readonly QCanvas[]) =>
  canvases.flatMap(canvas =>
    (canvas.getInteractiveElements() as Inked[])
      .filter(({ extraChannels }) => isRemoteResource(extraChannels))
      .map(element => ({ canvas, element })),
  );

async function fetchFor(canvases: readonly QCanvas[]): Promise<void> {
  const reader = once(() => makeReader(canvases));
  const hidden = canvases.flatMap(canvas =>
    canvas.unreadableRecords.filter(lacksContent).map(record => ({ canvas, record })),
  );
  await inParallel(hidden, MOST_AT_ONCE, async ({ canvas, record }) => {
    const whole = await (await reader()).readElement(record);
    if (!lacksContent(whole)) canvas.replaceUnreadable(record, whole);
  });
  await inParallel(findInkless(canvases), MOST_AT_ONCE, async ({ canvas, element }) => {
    const { id, extraChannels: address } = element;
    const { extraChannels } = await (await reader()).readElement({ id, extraChannels: address });
    if (extraChannels !== address) canvas.completeElement(id, { extraChannels }, { extraChannels: address });
  });
  await neighbours.batchTemplate.fetchMissing?.(async tables => (await reader()).readBatch(tables));
}
