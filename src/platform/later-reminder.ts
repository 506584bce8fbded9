import { getJsonFromLocalStorage } from './settings';

const REST = 3 * 24 * 60 * 60 * 1000;

/** Holds an offer back that the user has put off, for three days. */
export class LaterReminder {
  constructor(private readonly key: string) {}

  putOff(version: string): void {
    const known = getJsonFromLocalStorage<object>(this.key);
    localStorage.setItem(this.key, JSON.stringify({ ...known, version, time: Date.now() }));
  }

  holds(version: string): boolean {
    const known = getJsonFromLocalStorage<{ version?: string; time?: number }>(this.key);
    return Boolean(version) && known?.version === version && Date.now() - (known.time ?? 0) <= REST;
  }
}
