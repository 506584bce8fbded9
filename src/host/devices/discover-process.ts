import { ProcessBasic } from './child-requests';

export interface DiscoverRequest {
  type: 'usb' | 'localNet' | 'eth';
  /** Names the messages about machines that are found on the way. */
  eventKey: string;
}

/** Looks for machines in a process of its own; `message` events `{eventKey, info}` tell of each one at once. */
export class DiscoverProcess extends ProcessBasic {
  constructor() {
    super('discover');
  }

  async discover({ type, eventKey }: DiscoverRequest): Promise<unknown[]> {
    try {
      return (await this.request<unknown[] | undefined>({ type, eventKey })) ?? [];
    } catch (error) {
      console.error('设备发现出错', error);
      this.destroy();
      throw error;
    }
  }
}
