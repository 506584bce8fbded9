import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { holds } from './files/data-paths';
import { whereItLies } from './files/served-file';

/** Which files of this computer pages may load: what lies in folders of ours, and what the user has chosen. */
export class ServedPlaces {
  private readonly folders = new Set<string>();
  /** Real places of what the user has chosen, and the names by which it was. */
  private readonly chosen = new Set<string>();

  addFolder(path: string): void {
    this.folders.add(resolve(path));
  }

  /** A file, or a folder with all that lies below it. */
  async addChosen(path: string): Promise<void> {
    this.chosen.add(resolve(path));
    const real = await whereItLies(path);
    if (real) this.chosen.add(real);
  }

  /** `real` is where the path leads. */
  async hold(path: string, real: string): Promise<boolean> {
    return this.isChosen(path, real) || this.isOurs(real);
  }

  /** The chosen file itself, by whichever of its names, or what really lies in the chosen folder. */
  private isChosen(path: string, real: string): boolean {
    return this.chosen.has(resolve(path)) || [...this.chosen].some(place => holds(place, real));
  }

  private async isOurs(real: string): Promise<boolean> {
    for (const folder of this.folders) if (holds(await realpath(folder).catch(() => folder), real)) return true;
    return false;
  }
}
