import { formatTime } from '@/platform/format-time';
import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension } from '@/project/device-extension';

/** A job that is done is told in the message centre, and by a card when its screen isn't in front. */
export async function tellFinishedJob(ext: DeviceExtension, { appContext, deviceContext }: Contexts): Promise<void> {
  const seconds = appContext.processingStore?.getRealTimeUse(ext) ?? 0;
  // This page has been loaded since: then the job was told before.
  if (seconds <= 0) return;
  const { projectId, projectName, t } = appContext;
  const isSeen =
    ext.reactiveData.processing.visible && (await deviceContext.postMessageToMain('IsActiveTab', { tabId: projectId }));
  await deviceContext.postMessageToMain('SendToMessageCenter', {
    uuid: crypto.randomUUID(),
    category: 'device',
    isNotify: !isSeen,
    title: t('mc.job_finished', { machine: ext.deviceInfo.name || ext.config.name, project: projectName }),
    content: t('mc.job_took', { time: formatTime(seconds) }),
  });
}
