interface Element {
  id: string;
  type?: string;
  base64?: string;
  dPath?: string;
  [field: string]: unknown;
}

interface Change {
  action: 'ADD' | 'UPDATE' | 'DELETE';
  display: Element;
}

export interface CopyTask {
  canvasId: string;
  data: Change[];
}

/** The text that moves into a file of its own; the writer adds the file's suffix to the name. */
export interface WaitingResource {
  fileName: string;
  fileContent: string;
}

const SUFFIX = '.akvx';
const LONGEST_PATH = 100_000;
const FIELDS = ['base64', 'dPath'] as const;

const isReference = (text: string) => text.endsWith(SUFFIX);

/** One change for each element, the newest. Its picture may be known only to the addition before it. */
function mergeChanges(tasks: readonly CopyTask[]): Change[] {
  const merged = new Map<string, Change>();
  for (const { data } of [...tasks].reverse())
    for (const { action, display } of data) {
      const kept = merged.get(display.id)?.display;
      if (!kept) {
        const newest = { ...display };
        for (const field of FIELDS) if (newest[field] === '') newest[field] = display.id + SUFFIX;
        merged.set(display.id, { action, display: newest });
      } else if (action === 'ADD')
        for (const field of FIELDS)
          if (kept[field] && isReference(kept[field])) kept[field] = display[field] ?? kept[field];
    }
  return [...merged.values()];
}

const fieldToMove = ({ type, base64, dPath }: Element) => {
  if (type === 'BITMAP' && base64 && !isReference(base64)) return 'base64';
  return dPath && dPath.length > LONGEST_PATH && !isReference(dPath) ? 'dPath' : undefined;
};

/** Brings the stored project up to date. Gives nothing when a canvas isn't in it. */
export function fetchProjectCacheUpdateInfo(
  tasks: CopyTask[],
  projectText: string,
  existingFiles: string[],
): { projectData: any; waitingStableResources: WaitingResource[] } | undefined {
  const projectData = JSON.parse(projectText) as { canvas?: { id: string; displays?: Element[] }[] };
  const waitingStableResources: WaitingResource[] = [];
  for (const canvasId of new Set(tasks.map(task => task.canvasId))) {
    const canvas = projectData.canvas?.find(({ id }) => id === canvasId);
    if (!canvas) return undefined;
    const changes = mergeChanges(tasks.filter(task => task.canvasId === canvasId));
    for (const { action, display } of changes) {
      const field = action === 'DELETE' ? undefined : fieldToMove(display);
      if (!field) continue;
      const file = display.id + SUFFIX;
      if (action === 'ADD' || !existingFiles.includes(file))
        waitingStableResources.push({ fileName: display.id, fileContent: display[field]! });
      display[field] = file;
    }
    const changed = new Set(changes.map(({ display }) => display.id));
    canvas.displays = [
      ...changes.filter(({ action }) => action !== 'DELETE').map(({ display }) => display),
      ...(canvas.displays ?? []).filter(({ id }) => !changed.has(id)),
    ];
  }
  return { projectData, waitingStableResources };
}
