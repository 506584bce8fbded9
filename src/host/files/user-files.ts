import { availableParallelism, constants } from 'node:os';
import { isAbsolute } from 'node:path';
import type { HostOperations } from '@/protocol/file-requests';
import { TaskQueue } from '../devices/task-queue';
import { paths } from '../paths';
import type { RequestContext } from '../request-server';
import { dataFolder, holds } from './data-paths';
import { FilesCrew } from './files-process';
import { SilentDrives } from './silent-drives';
import { fontFolders } from './system-fonts';

type Operation = keyof HostOperations;

/** These only look. Whoever asks waits for a drive that wakes up, but not for ever; a page that stands still, shorter. */
const QUESTIONS = new Set<Operation>(['diskInfo', 'exists', 'list', 'realPath', 'stat']);
const PATIENCE = 60_000;
const STANDING_PATIENCE = 10_000;

/**
 * They take the longer the larger a file is, wherever it lies, or look where a drive may sleep: in the host a machine's
 * orders would wait for them.
 */
const LONG = new Set<Operation>([
  'askService',
  'combine',
  'fontPaths',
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

/** Asks when no page does. */
const NOBODY: RequestContext = { viewId: '', viewName: '', send: () => {}, onGone: () => {} };

const LONGEST_PATH = 32_767;

/** A text that only looks like a path does no harm: the other process does the same with it. */
const placesIn = (value: unknown): string[] => {
  if (typeof value === 'string') return value.length <= LONGEST_PATH && isAbsolute(value) ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(placesIn);
  return value && typeof value === 'object' && 'path' in value ? placesIn(value.path) : [];
};

/** What came with the application or the system, and our own data, lie on disks without which nothing would run. */
export const isOurs = (path: string) =>
  [dataFolder(), paths.buildResources, paths.dist, ...fontFolders(process.platform)].some(folder =>
    holds(folder, path),
  );

const usersPlaces = (args: unknown[]) => args.flatMap(placesIn).filter(path => !isOurs(path));

/** Whether the host keeps its own hands off. */
export const isForOthers = (name: Operation, args: unknown[]): boolean =>
  LONG.has(name) || PICTURES.has(name) || usersPlaces(args).length > 0;

export interface Asking {
  /** The page stands still until it has its answer. */
  isStanding?: boolean;
}

const drives = new SilentDrives(folder => files.run(NOBODY, 'diskInfo', [folder]));

const workOnPicture = async (context: RequestContext, name: Operation, args: unknown[], places: string[]) => {
  // While a drive sleeps, pictures from other ones don't wait for it.
  await Promise.allSettled(places.map(path => files.run(context, 'stat', [path])));
  return new Promise<unknown>((resolve, reject) =>
    pictureQueue.push(() => {
      const work = (async () => pictures.run(context, name, args))();
      work.then(resolve, reject);
      // One that only waits for its drive gives its place to others, such as those of a job.
      return drives.untilSilent(places, work);
    }),
  );
};

/** Has another process do it, and tells the page of a drive that doesn't answer. */
export const letOthersDo = (
  context: RequestContext,
  name: Operation,
  args: unknown[],
  { isStanding = false }: Asking = {},
): Promise<unknown> => {
  const places = usersPlaces(args);
  const patience = isStanding ? STANDING_PATIENCE : PATIENCE;
  const work = PICTURES.has(name)
    ? workOnPicture(context, name, args, places)
    : files.run(context, name, args, QUESTIONS.has(name) ? patience : 0);
  void drives.follow(context, places, work);
  return work;
};

/** The host's own part in it: a file that it hands to a page. */
export const askOthers = <Name extends Operation>(
  name: Name,
  ...args: Parameters<HostOperations[Name]>
): Promise<ReturnType<HostOperations[Name]>> =>
  letOthersDo(NOBODY, name, args) as Promise<ReturnType<HostOperations[Name]>>;

/** Ends a transfer, wherever it runs. */
export const cancelOfOthers = (ticket: string): void => files.cancel(ticket);
