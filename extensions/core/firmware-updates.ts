import { HAS_JOB } from '@/protocol/machine-orders';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { ConnectedMachine } from './connected-machine';
import { findFirmware, installFirmware, type OfferedFirmware } from './firmware';
import { isNetworkMachine } from './sending';

/** New firmware for one machine. Over a cable, an update that is interrupted leaves the machine without any. */
export class FirmwareUpdates {
  constructor(private readonly machine: ConnectedMachine) {}

  find(): Promise<OfferedFirmware | undefined> {
    const { contexts, id, reactiveData, deviceInfo } = this.machine;
    return findFirmware(contexts, id, reactiveData.unfinishedUpdate ? '0.0.0' : deviceInfo.version);
  }

  /**
   * The machine starts anew with it; the connection comes back by itself. A machine that an interrupted update has left
   * without firmware can't be connected: it is found by its port.
   */
  async install(
    image: Uint8Array,
    onProgress: (fraction: number) => void,
    way = this.machine.connection.handle.connectIdentity,
  ): Promise<void> {
    const { machine } = this;
    const { reactiveData, contexts } = machine;
    if (machine.isInProcessing) throw new Error(HAS_JOB);
    reactiveData.isUpdatingFirmware = true;
    try {
      if (!isNetworkMachine(way)) await this.note(way);
      await installFirmware(contexts, way, { image, modelId: machine.id, onProgress });
      await this.forget();
    } catch (error) {
      // The host hasn't begun: another project is sending a job there.
      if (String((error as Error).cause).includes(HAS_JOB)) await this.forget();
      throw error;
    } finally {
      reactiveData.isUpdatingFirmware = false;
    }
    if (!machine.connected) contexts.appContext.tryToConnectExt('firmware');
  }

  /** Until it is done, whatever comes between leaves the machine without firmware. */
  private async note(port: string): Promise<void> {
    const { machine } = this;
    const { projectId } = machine.contexts.appContext;
    const connectList = machine.getConnectList({ id: port, type: CONNECT_TYPE.SERIAL });
    await machine.updateUsedDevice({ connectList, unfinishedUpdate: { port, projectId } });
    machine.reactiveData.unfinishedUpdate = port;
  }
  /** A machine that answers has its firmware. */
  async forget(): Promise<void> {
    await this.machine.remember({ unfinishedUpdate: null });
    this.machine.reactiveData.unfinishedUpdate = undefined;
  }

  /** Nothing but another update brings back a machine whose last one was interrupted. */
  async offerAgain(): Promise<void> {
    const { machine } = this;
    const { appContext, deviceContext } = machine.contexts;
    const used = await appContext.indexedDBWrapper.get(machine.usedInstanceId);
    if (!used?.unfinishedUpdate) return;
    const { port, projectId } = used.unfinishedUpdate as { port: string; projectId: string };
    const tab = await deviceContext.postMessageToMain(deviceContext.commonEventNames.GetTabInfo, { id: projectId });
    // Another project may be about it at this moment.
    if (tab?.status === 'isProcessing' || machine.connected || !machine.isActive) return;
    Object.assign(machine.reactiveData, { unfinishedUpdate: port, firmwareVisible: true });
  }
}
