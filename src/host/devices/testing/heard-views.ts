import type { RequestContext } from '../../request-server';
import { MachineViews } from '../machine-views';

interface Heard {
  eventName: string;
  data?: any;
}

/** Remembers what project views and the asking page are told. */
export class HeardViews {
  readonly messages: Heard[] = [];
  readonly sent: { channel: string; data: any; more?: unknown[] }[] = [];
  private readonly goneListeners: (() => void)[] = [];

  readonly views = new MachineViews({
    setToAllProjectViewWebContent: message => this.messages.push(message as Heard),
    getProjectViewById: () => ({ sendToChannel: this.send }) as never,
  });

  readonly context: RequestContext = {
    viewId: 'p-1',
    viewName: 'project',
    send: (channel, ...data) => this.send(channel, ...data),
    onGone: listener => this.goneListeners.push(listener),
  };

  of(eventName: string): any[] {
    return this.messages.filter(message => message.eventName === eventName).map(({ data }) => data);
  }

  leave(): void {
    this.goneListeners.forEach(listener => listener());
  }

  private readonly send = (channel: string, data?: unknown, ...more: unknown[]) =>
    void this.sent.push({ channel, data, ...(more.length > 0 && { more }) });
}
