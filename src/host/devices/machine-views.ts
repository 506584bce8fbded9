import { randomUUID } from 'node:crypto';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { ViewManager } from '../views/view-manager';
import type { MachineMessage } from './framing';
import type { Steering } from './steering';

/** What project views hear of their machines. Each of them picks out its own by `connectIdentity`. */
export class MachineViews {
  constructor(
    private readonly views: Pick<ViewManager, 'setToAllProjectViewWebContent' | 'getProjectViewById'>,
    /** Hears first. */
    private readonly steering?: Pick<Steering, 'hear' | 'lost'>,
  ) {}

  message(connectIdentity: string, msg: MachineMessage): void {
    this.steering?.hear(connectIdentity, msg);
    this.tell(PROJECT_VIEW_EVENT.DeviceMessage, { msg, connectIdentity, id: randomUUID() });
  }

  error(connectIdentity: string, error: unknown): void {
    this.tell(PROJECT_VIEW_EVENT.DeviceError, { error, connectIdentity });
  }

  disconnect(connectIdentity: string, error: unknown): void {
    this.steering?.lost(connectIdentity);
    this.tell(PROJECT_VIEW_EVENT.DeviceDisconnect, { error, connectIdentity });
  }

  /** To one project's page alone, on a channel of its own. */
  send(viewId: string, channel: string, data: unknown): void {
    this.views.getProjectViewById(viewId)?.sendToChannel(channel, data);
  }

  private tell(eventName: string, data: object): void {
    this.views.setToAllProjectViewWebContent({ eventName, data });
  }
}
