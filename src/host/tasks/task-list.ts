import { mkdir, rename } from 'node:fs/promises';
import path from 'node:path';
import { applyTaskListChange, type TaskListChange, type TaskRecord } from '@/protocol/tasks';
import { readKept } from '../files/exists';
import { replaceFile } from '../files/replace-file';

/** Applies what the pages change, one change after the other, so that none is lost. */
export class TaskList {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly file: string) {}

  read(): Promise<TaskRecord[]> {
    return this.enqueue(() => this.load());
  }

  change(change: TaskListChange): Promise<TaskRecord[]> {
    return this.enqueue(async () => {
      const list = applyTaskListChange(await this.load(), change);
      await mkdir(path.dirname(this.file), { recursive: true });
      await replaceFile(this.file, JSON.stringify(list));
      return list;
    });
  }

  private enqueue<Value>(run: () => Promise<Value>): Promise<Value> {
    const result = this.last.then(run);
    this.last = result.catch(() => {});
    return result;
  }

  private async load(): Promise<TaskRecord[]> {
    const text = await readKept(this.file);
    if (text === undefined) return [];
    try {
      const list = JSON.parse(text) as unknown;
      if (Array.isArray(list)) return list as TaskRecord[];
    } catch {
      // Kept beside, below.
    }
    await rename(this.file, `${this.file}.damaged-${Date.now()}`);
    return [];
  }
}
