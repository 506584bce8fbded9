import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import type { ConnectionWay, DeviceExtension } from '@/project/device-extension';
import { isIP } from '@/protocol/device-address';
import { showNetworkSetupHint } from '../guide/notices';
import { waysTo, type ConnectOrigin, type connecting } from './connect-machine';
import type { ConnectorState } from './connector-state';
import type { makingCurrent } from './make-current';
import { SearchElsewhere } from './search-elsewhere';

const TRIES = 11;
/** From one try to the next; a machine that has been out of reach may keep the first one waiting as long. */
const APART = 6000;
const PATIENCE = 60_000;

type Actions = ReturnType<typeof connecting> & ReturnType<typeof makingCurrent>;

/** One that was plugged in a moment ago isn't among the used ones yet. */
function waysBackTo(ext: DeviceExtension): readonly ConnectionWay[] {
  const { connectIdentity: id, type } = ext.deviceInfo;
  const known = waysTo(ext.instanceId);
  return known.length || !id || !type ? known : ext.getConnectList({ id, type });
}

/** Tries again and again to reach the current machine, until the user does something about it. */
class Search {
  private readonly begunAt = performance.now();
  private readonly ways: readonly ConnectionWay[];
  private readonly elsewhere: SearchElsewhere;
  private readonly mayHaveMoved: boolean;
  /** Ports where another machine is by now: its board would start anew with each try, whatever it works on. */
  private readonly taken = new Set<string>();
  private isStopped = false;
  private endPause = (): void => {};

  constructor(
    private readonly ext: DeviceExtension,
    private readonly state: ConnectorState,
  ) {
    this.ways = waysBackTo(ext);
    this.elsewhere = new SearchElsewhere(ext, this.ways, () => this.endPause());
    this.mayHaveMoved = ext.hasUploadGcode && ext.isInProcessing && this.ways.some(({ id }) => isIP(id));
  }

  async run(
    connect: (ways: ConnectionWay[], onOther: (id: string) => void) => Promise<DeviceExtension>,
  ): Promise<DeviceExtension | undefined> {
    const noteOther = (id: string) => void (isIP(id) || this.taken.add(id));
    let triedAt = this.begunAt;
    for (let attempt = 0; attempt < TRIES && !this.isOver(); attempt++) {
      if (attempt > 0) await this.pause(triedAt + APART - performance.now());
      if (this.isOver()) return undefined;
      triedAt = performance.now();
      try {
        const known = this.ways.filter(({ id }) => !this.taken.has(id));
        return await connect([...this.elsewhere.take(), ...known], noteOther);
      } catch (error) {
        logger.warn('=> reconnect', attempt, error);
        if (this.mayHaveMoved) void this.elsewhere.begin();
      }
    }
    return undefined;
  }

  /** Something may have been plugged in. */
  tryNow(): void {
    this.taken.clear();
    this.endPause();
  }

  stop(): void {
    this.isStopped = true;
    this.endPause();
  }

  private pause(time: number): Promise<void> {
    return Promise.race([delay(Math.max(0, time)), new Promise<void>(resolve => (this.endPause = resolve))]);
  }

  private isOver(): boolean {
    const { currentInstanceId, connectVisible, connectDeviceModalVisible, data } = this.state;
    const { instanceId, connected } = this.ext;
    return (
      this.isStopped ||
      this.ways.length === 0 ||
      connected ||
      currentInstanceId.value !== instanceId ||
      connectVisible.value ||
      connectDeviceModalVisible.value ||
      data[instanceId]?.shouldTryConnect === false ||
      performance.now() - this.begunAt > PATIENCE
    );
  }
}

/** Brings the current machine back without a word, as soon as it can be reached again. */
export const reconnecting = (state: ConnectorState, actions: Actions) => {
  const { connectExt, connectExtByList, updateCurrentInstanceId } = actions;
  /** One at a time. */
  let search: Search | undefined;

  function giveUp(ext: DeviceExtension): void {
    ext.deviceInfo = { shouldTryConnect: false };
    const record = state.data[ext.instanceId];
    if (record) record.shouldTryConnect = false;
  }

  async function tryToConnectExt(ext: DeviceExtension, from: string): Promise<void> {
    search?.stop();
    const own = (search = new Search(ext, state));
    const { id: extId, instanceId } = ext;
    const options = { extId, from: from as ConnectOrigin, instanceId };
    const { snCode } = ext.deviceInfo;
    const needsHint = !Object.values(state.usedDevices.value).some(used => used.snCode === snCode);
    try {
      const back = await own.run((ways, onOther) => connectExtByList(ways, options, onOther));
      // The user may have chosen another one meanwhile.
      if (!back || state.currentInstanceId.value !== instanceId) return;
      await updateCurrentInstanceId(back, {
        closeDialogs: false,
        onDone: () => needsHint && showNetworkSetupHint(back),
        onCancel() {
          if (needsHint) showNetworkSetupHint(back, { afterGuide: true });
          giveUp(ext);
        },
      });
    } catch (error) {
      logger.warn('=> reconnect', error);
    } finally {
      if (search === own) search = undefined;
    }
  }

  const followedAt = new WeakMap<DeviceExtension, number>();
  /**
   * The host has found a machine again that works on a job of ours, after our own search, or while the project works with
   * another one. The job's screens have no brakes until then, and whoever waits for it wants to hear of its end.
   */
  async function followAgain(ext: DeviceExtension): Promise<void> {
    const { id: extId, instanceId, hasUploadGcode, isInProcessing } = ext;
    const { connectIdentity, type } = ext.deviceInfo;
    const isCurrent = instanceId === state.currentInstanceId.value;
    const isLeft = state.data[instanceId]?.shouldTryConnect === false || (isCurrent && search);
    const isEarly = performance.now() - (followedAt.get(ext) ?? -Infinity) < APART;
    if (!hasUploadGcode || !isInProcessing || isLeft || isEarly) return;
    followedAt.set(ext, performance.now());
    if (isCurrent) return tryToConnectExt(ext, 'disConnect');
    await connectExt({ connectIdentity, type, extId, instanceId, from: 'disConnect' });
    // The next project begins with the machine that was worked with last.
    await state.ext.value?.updateUsedDevice({});
  }

  return {
    tryToConnectExt,
    followAgain,
    stopReconnecting: (): void => search?.stop(),
    /** Something was plugged in: it may be the current machine, also when nobody looks for that any more. */
    tryAgainNow(): void {
      const ext = state.ext.value;
      if (search) search.tryNow();
      else if (ext && !ext.connected) void tryToConnectExt(ext, 'disConnect');
    },
  };
};
