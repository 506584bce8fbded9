/** One change of an element, with what is needed to tell whether and how it matters. */
export interface ElementChange {
  action: 'add' | 'update' | 'remove';
  data: any;
  options?: { fromProjectInit?: boolean; formHistory?: boolean };
}

export interface ChangeTask {
  eventName: string;
  data: any;
}

interface MergedByName {
  CANVAS_DISPLAY_CHANGED: Map<string, Map<string, ElementChange>>;
  BATCH_TEMP_CHANGED: Map<string, any>;
  CANVAS_CHANGED: any[];
  LAYER_CHANGED: any[];
  GROUP_CHANGED: any[];
  GUIDE_RULE_CHANGED: any[];
  TANGENT_LINE_CHANGED: any[];
}

/** By kind of change, in the order in which the kinds first appeared. */
export interface MergedChanges extends Map<string, any> {
  get<Name extends keyof MergedByName>(name: Name): MergedByName[Name] | undefined;
  get(name: string): any;
}

/** One change for each element: the newest, which is an addition when the element is new to the last pass. */
function mergeElements(tasks: ChangeTask[]): Map<string, Map<string, ElementChange>> {
  const canvases = new Map<string, Map<string, ElementChange>>();
  const changes = tasks.flatMap(({ data }) =>
    (data.data as ElementChange[]).map(change => ({ canvasId: data.canvasId as string, change })),
  );
  for (const { canvasId, change } of changes.reverse()) {
    const merged = canvases.get(canvasId) ?? new Map<string, ElementChange>();
    canvases.set(canvasId, merged);
    const id = change.data.id as string;
    const kept = merged.get(id);
    if (!kept) merged.set(id, { ...change });
    else if (kept.action !== 'remove' && change.action === 'add') {
      // The newest content counts; how the element came into being is only known to the older change.
      kept.action = 'add';
      const fromProjectInit = change.options?.fromProjectInit && kept.options?.fromProjectInit;
      kept.options = { ...change.options, fromProjectInit };
    }
  }
  return canvases;
}

function newestById(tasks: ChangeTask[]): any[] {
  const newest = new Map<string, any>();
  for (const { data } of [...tasks].reverse()) if (!newest.has(data.data.id)) newest.set(data.data.id, data.data);
  return [...newest.values()];
}

export function fetchCloudSyncUpdateInfo(tasks: ChangeTask[]): MergedChanges {
  const byName = new Map<string, ChangeTask[]>();
  for (const task of tasks) byName.set(task.eventName, [...(byName.get(task.eventName) ?? []), task]);
  const merged = new Map<string, unknown>();
  for (const [name, items] of byName)
    if (name === 'CANVAS_DISPLAY_CHANGED') merged.set(name, mergeElements(items));
    else if (name === 'BATCH_TEMP_CHANGED')
      merged.set(name, new Map(items.map(({ data }) => [data.data.id, data.data.batchData])));
    else merged.set(name, newestById(items));
  return merged;
}
