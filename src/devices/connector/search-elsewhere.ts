import type { ConnectionWay, DeviceExtension, Values } from '@/project/device-extension';
import { toFoundMachine } from '../connect/found-machine';
import { discover } from '../discovery';

/**
 * Where else machines of a lost one's model answer. The router may have given it another address in the middle of a job,
 * and nobody could stop it from here.
 */
export class SearchElsewhere {
  private found: ConnectionWay[] = [];
  /** A stranger answers each search, and is asked no more often than the machine itself. */
  private readonly heard = new Set<string>();
  private isSearching = false;

  constructor(
    private readonly lost: DeviceExtension,
    private readonly known: readonly ConnectionWay[],
    private readonly onNews: () => void,
  ) {}

  /** Nobody waits for it: the machine may be back where it was. */
  async begin(): Promise<void> {
    if (this.isSearching) return;
    this.isSearching = true;
    await discover({ type: 'localNet', isUnasked: true, receive: report => this.receive(report as Values) });
    this.isSearching = false;
  }

  /** What was found since it was taken last. */
  take(): ConnectionWay[] {
    return this.found.splice(0);
  }

  private receive(report: Values): void {
    const { connectIdentity: id, extId, type } = toFoundMachine(report);
    if (extId !== this.lost.id || this.known.some(way => way.id === id)) return;
    this.found.push({ id, type });
    if (!this.heard.has(id)) this.onNews();
    this.heard.add(id);
  }
}
