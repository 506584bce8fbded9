import { readJSON } from '../files/data-json';
import { dataPath } from '../files/data-paths';
import { replaceFile } from '../files/replace-file';

const FILE = 'machinesAtWork.json';

/** What the next start has to know of machines that go on without this application, by how they are reached. */
export class MachinesAtWork<Machine> {
  private readonly machines = new Map(Object.entries(readJSON<Record<string, Machine>>(FILE)));

  get all(): [connectIdentity: string, Machine][] {
    return [...this.machines];
  }

  /** Without a machine, it rests. */
  note(connectIdentity: string, machine?: Machine): void {
    if (machine) this.machines.set(connectIdentity, machine);
    else if (!this.machines.delete(connectIdentity)) return;
    // Nobody waits for the disk, which may be full.
    replaceFile(dataPath(FILE), JSON.stringify(Object.fromEntries(this.machines))).catch((error: unknown) =>
      console.warn('=> machines at work', error),
    );
  }
}
