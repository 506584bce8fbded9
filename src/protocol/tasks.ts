/** The list of running and past jobs. The host keeps the file; pages send what they change. */

export const READ_TASK_LIST = 'readTaskList';
export const CHANGE_TASK_LIST = 'changeTaskList';

/** Of the list, below the application data folder. */
export const TASK_LIST_FILE = 'task/currentAndHistoryTask.json';
export const MAX_HISTORY_TASKS = 20;

export interface TaskRecord {
  id: string;
  /** A value of PROCESSING_EVENT. */
  currentStatus?: string;
  cannotReconnect?: boolean;
  /** A disconnected job that the user has given up. */
  manualSet?: boolean;
  [field: string]: any;
}

export interface TaskListChange {
  /** Whole records; those that the list lacks are put first, in this order. */
  changed: TaskRecord[];
  removed: string[];
}

export function applyTaskListChange(list: TaskRecord[], { changed, removed }: TaskListChange): TaskRecord[] {
  const records = new Map(changed.map(record => [record.id, record]));
  const kept = list
    .filter(({ id }) => !removed.includes(id))
    .map(record => {
      const change = records.get(record.id);
      records.delete(record.id);
      return change ?? record;
    });
  return [...records.values(), ...kept];
}
