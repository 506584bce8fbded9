import { logger } from '@/platform/logger';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageHandlers } from '@/platform/event-manager';
import { neighbours } from '@/project/neighbours';

/** Messages of the service that concern machines go to the current one's package. */
class MqttMessageManager {
  private static instance: MqttMessageManager | undefined;

  static getInstance(): MqttMessageManager {
    return (this.instance ??= new MqttMessageManager());
  }

  handleMessage({ payload }: { payload?: string }): void {
    if (!payload) return;
    try {
      const record = JSON.parse(payload) as { module?: unknown } | null;
      if (record && String(record.module ?? '').startsWith('ext')) neighbours.device.ext?.handleMqttMessage?.(record);
    } catch (error) {
      logger.warn('=> mqtt message', error);
    }
  }
}

export const mqttMessages: MessageHandlers = {
  [ALL_VIEW_EVENT.MqttMessage]: message => MqttMessageManager.getInstance().handleMessage(message),
};
