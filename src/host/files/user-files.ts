import { availableParallelism, constants } from 'node:os';
import { isAbsolute } from 'node:path';
import type { HostOperations } from '@/protocol/file-requests';
import { TaskQueue } from '../devices/task-queue';
import { paths } from '../paths';
import type { RequestContext } from '../request-server';
import { dataFolder, holds } from './data-paths';
import { FilesCrew } from './files-process';
import { fontFolders } from './system';

type Operation = keyof HostOperations;

/** These only look. Whoever asks has to go on without an answer after so long. */
const QUESTIONS = new Set<Operation>(['diskInfo', 'exists', 'list', 'realPath', 'stat']);
const PATIENCE = 10_000;

/** They take the longer the larger a file is, wherever it lies: in the host a machine's orders would wait for them. */
const LONG = new Set<Operation>([
  'combine',
  'imageSize',
  'listTar',
  'md5',
  'packTar',
  'packageLogs',
  'unpackTar',
  'unpackTarGz',
  'unzip',
  'wrap',
  'zip',
]);
/** These take processors and memory as well. */
const PICTURES = new Set<Operation>([
  'composeImages',
  'copyResized',
  'cropImage',
  'optimizeImage',
  'savePixels',
  'zoomImage',
]);
/** Running at once, they leave the machines and the pages a processor, and find memory. */
const PICTURES_AT_ONCE = Math.max(1, Math.min(4, availableParallelism() >> 1));

/** Who waits for a drive isn't kept by who computes: each has a process of its own. */
const files = new FilesCrew(constants.priority.PRIORITY_NORMAL);
const pictures = new FilesCrew(constants.priority.PRIORITY_BELOW_NORMAL);
const pictureQueue = new TaskQueue(PICTURES_AT_ONCE);

const LONGEST_PATH = 32_767;

/** A text that only looks like a path does no harm: the other process does the same with it. */
const placesIn = (value: unknown): string[] => {
  if (typeof value === 'string') return value.length <= LONGEST_PATH && isAbsolute(value) ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(placesIn);
  return value && typeof value === 'object' && 'path' in value ? placesIn(value.path) : [];
};

/** What came with the application or the system, and our own data, lie on disks without which nothing would run. */
const isOurs = (path: string) =>
  [dataFolder(), paths.buildResources, paths.dist, ...fontFolders(process.platform)].some(folder =>
    holds(folder, path),
  );

const usersPlaces = (args: unknown[]) => args.flatMap(placesIn).filter(path => !isOurs(path));

/** Whether the host keeps its own hands off. */
export const isForOthers = (name: Operation, args: unknown[]): boolean =>
  LONG.has(name) || PICTURES.has(name) || usersPlaces(args).length > 0;

const workOnPicture = async (context: RequestContext, name: Operation, args: unknown[]) => {
  // While a drive sleeps, pictures from other ones don't wait for it.
  await Promise.allSettled(usersPlaces(args).map(path => files.run(context, 'stat', [path])));
  return new Promise<unknown>((resolve, reject) =>
    pictureQueue.push(() => pictures.run(context, name, args).then(resolve, reject)),
  );
};

/** Has another process do it. */
export const letOthersDo = (context: RequestContext, name: Operation, args: unknown[]): Promise<unknown> =>
  PICTURES.has(name)
    ? workOnPicture(context, name, args)
    : files.run(context, name, args, QUESTIONS.has(name) ? PATIENCE : 0);

/** Ends a transfer, wherever it runs. */
export const cancelOfOthers = (ticket: string): void => files.cancel(ticket);
