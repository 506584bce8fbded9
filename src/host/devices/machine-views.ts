import { randomUUID } from 'node:crypto';
import type { ViewManager } from '../views/view-manager';
import type { MachineMessage } from './machine-commands';
import type { Steering } from './steering';

/** What project views hear of their machines. Each of them picks out its own by `connectIdentity`. */
export class MachineViews {
  constructor(
    private readonly views: Pick<ViewManager, 'setToAllProjectViewWebContent' | 'getProjectViewById'>,
    /** Hears first, and reads reports for all. */
    private readonly steering?: Pick<Steering, 'hear' | 'lost' | 'waysBeside'>,
  ) {}

  message(way: string, told: MachineMessage): void {
    const reading = this.steering?.hear(way, told);
    // Pages that reach the machine by another way may have missed it there: cables lose lines.
    const ways = reading === undefined ? [way] : this.steering!.waysBeside(way);
    for (const connectIdentity of ways) {
      const data = { msg: reading ?? told, connectIdentity, id: randomUUID() };
      this.views.setToAllProjectViewWebContent({ eventName: 'DeviceMessage', data });
    }
  }

  error(connectIdentity: string, error: unknown): void {
    this.views.setToAllProjectViewWebContent({ eventName: 'DeviceError', data: { error, connectIdentity } });
  }

  disconnect(connectIdentity: string, error: unknown): void {
    this.steering?.lost(connectIdentity);
    this.views.setToAllProjectViewWebContent({ eventName: 'DeviceDisconnect', data: { error, connectIdentity } });
  }

  /** To one project's page alone, on a channel of its own. */
  send(viewId: string, channel: string, data: unknown): void {
    this.views.getProjectViewById(viewId)?.sendToChannel(channel, data);
  }
}
