import { useEditorStore } from '@/project/stores/editor-store';
import type { DeviceExtension, DeviceInfo } from '@/project/device-extension';
import { localization } from '@/texts';
import { appContext } from '../extension/app-context';
import { DeviceContext } from '../extension/device-context';
import { ExtManager } from '../extension/ext-manager';
import { isEqualPower } from './instance-id';

const loading = new Map<string, Promise<DeviceExtension>>();

/**
 * The package's object for a machine: its own, or the one of its model that serves no machine yet, or a new one. Making
 * it current is another step, so that a machine that can't be connected leaves no traces.
 */
export async function loadExt(instanceId: string, deviceInfo: Partial<DeviceInfo> = {}): Promise<DeviceExtension> {
  const extId = instanceId.split(':')[0];
  // Those that ask at once get the same object. When one has come, another of them may load the next.
  while (loading.has(extId)) await loading.get(extId)?.catch(() => {});
  const known = ExtManager.ext(instanceId);
  if (known) {
    if (known.lang) localization.updateExtLocalFile(known.lang);
    return known;
  }
  const free = ExtManager.ext(extId);
  // The project may be for another power, and stay with that: then this machine mustn't become the one that it works with.
  if (free && isEqualPower(free.deviceInfo.power, deviceInfo.power)) {
    free.deviceInfo = deviceInfo as DeviceInfo;
    return free;
  }
  const loaded = load(extId, deviceInfo);
  loading.set(extId, loaded);
  try {
    return await loaded;
  } finally {
    if (loading.get(extId) === loaded) loading.delete(extId);
  }
}

async function load(extId: string, deviceInfo: Partial<DeviceInfo>): Promise<DeviceExtension> {
  const contexts = { appContext, deviceContext: DeviceContext.getInstance() };
  const ext = await ExtManager.load(extId, deviceInfo, contexts);
  ext.deviceInfo = {
    ...ext.deviceInfo,
    extId,
    connectIdentity: ext.deviceInfo.connectIdentity ?? '',
    connected: false,
    wifiConnect: false,
    shouldTryConnect: true,
    guideUrl: ext.config.supportUrls.guide,
    instanceId: ext.instanceId,
  };
  ext.canvasId = useEditorStore().currentId;
  return ext;
}
