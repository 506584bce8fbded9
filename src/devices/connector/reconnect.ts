import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import type { ConnectionWay, DeviceExtension, Values } from '@/project/device-extension';
import { isIP } from '@/protocol/device-address';
import { toFoundMachine } from '../connect/found-machine';
import { discover } from '../discovery';
import { showNetworkSetupHint } from '../guide/notices';
import { waysTo, type ConnectOrigin, type connecting } from './connect-machine';
import type { ConnectorState } from './connector-state';
import type { makingCurrent } from './make-current';

const TRIES = 11;
/** From one try to the next; a machine that has been out of reach may keep the first one waiting as long. */
const APART = 6000;
const PATIENCE = 60_000;

type Actions = ReturnType<typeof connecting> & ReturnType<typeof makingCurrent>;

/** Brings the current machine back without a word, as soon as it can be reached again. */
export const reconnecting = (state: ConnectorState, actions: Actions) => {
  const { connectExt, connectExtByList, updateCurrentInstanceId } = actions;
  /** One search at a time. */
  let running: AbortController | undefined;
  let wake = (): void => {};

  /**
   * Tells where else machines of its model answer. The router may have given it another address in the middle of a job,
   * and nobody could stop it from here.
   */
  const findElsewhere = ({ id }: DeviceExtension, ways: readonly ConnectionWay[], hear: (way: ConnectionWay) => void) =>
    discover({
      type: 'localNet',
      isUnasked: true,
      receive(report) {
        const { connectIdentity, extId, type } = toFoundMachine(report as Values);
        if (extId === id && !ways.some(way => way.id === connectIdentity)) hear({ id: connectIdentity, type });
      },
    });

  async function tryToConnectExt(ext: DeviceExtension, from: string): Promise<void> {
    running?.abort();
    const own = (running = new AbortController());
    const begin = performance.now();
    const { id: extId, instanceId } = ext;
    const { connectIdentity: id, type } = ext.deviceInfo;
    const known = waysTo(instanceId);
    // One that was plugged in a moment ago isn't among the used ones yet.
    const ways = known.length || !id || !type ? known : ext.getConnectList({ id, type });
    const { usedDevices, currentInstanceId, connectVisible, connectDeviceModalVisible, data } = state;
    /** Nobody waits for the search: the machine may be back where it was. */
    const elsewhere: ConnectionWay[] = [];
    /** A stranger answers each search, and is asked no more often than the machine itself. */
    const heard = new Set<string>();
    let isSearching = false;
    const isSought = ext.hasUploadGcode && ext.isInProcessing && ways.some(way => isIP(way.id));
    const wasUsed = Object.values(usedDevices.value).some(({ snCode }) => snCode === ext.deviceInfo.snCode);

    const isOver = () =>
      own.signal.aborted ||
      ext.connected ||
      currentInstanceId.value !== instanceId ||
      connectVisible.value ||
      connectDeviceModalVisible.value ||
      data[instanceId]?.shouldTryConnect === false ||
      performance.now() - begin > PATIENCE;

    const giveUp = () => {
      ext.deviceInfo = { shouldTryConnect: false };
      if (data[instanceId]) data[instanceId].shouldTryConnect = false;
    };

    try {
      let tried = begin;
      for (let attempt = 0; ways.length && attempt < TRIES && !isOver(); attempt++) {
        const rest = Math.max(0, tried + APART - performance.now());
        if (attempt > 0) await Promise.race([pause(rest, own.signal), new Promise<void>(resolve => (wake = resolve))]);
        if (isOver()) return;
        tried = performance.now();
        try {
          const options = { extId, from: from as ConnectOrigin, instanceId };
          const back = await connectExtByList([...elsewhere.splice(0), ...ways], options);
          // The user may have chosen another one meanwhile.
          if (currentInstanceId.value !== instanceId) return;
          const hint = (isLater: boolean) => !wasUsed && showNetworkSetupHint(back, isLater);
          await updateCurrentInstanceId(
            back,
            () => hint(false),
            () => {
              hint(true);
              giveUp();
            },
            true,
            false,
          );
          return;
        } catch (error) {
          logger.warn('=> reconnect', attempt, error);
          if (!isSought || isSearching) continue;
          isSearching = true;
          const hear = (way: ConnectionWay) => {
            elsewhere.push(way);
            if (!heard.has(way.id)) wake();
            heard.add(way.id);
          };
          void findElsewhere(ext, ways, hear).then(() => (isSearching = false));
        }
      }
    } finally {
      if (running === own) running = undefined;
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
    const isLeft = state.data[instanceId]?.shouldTryConnect === false || (isCurrent && running);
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
    stopReconnecting: (): void => running?.abort(),
    /** Something was plugged in: it may be the current machine, also when nobody looks for that any more. */
    tryAgainNow(): void {
      const ext = state.ext.value;
      if (running) wake();
      else if (ext && !ext.connected)
        tryToConnectExt(ext, 'disConnect').catch((error: unknown) => logger.warn('=> reconnect', error));
    },
  };
};

const pause = (time: number, signal: AbortSignal) =>
  Promise.race([delay(time), new Promise(done => signal.addEventListener('abort', done, { once: true }))]);
