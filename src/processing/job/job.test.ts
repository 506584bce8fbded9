// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { effectScope, nextTick, reactive, ref, watch } from 'vue';
import { host } from '@/project/testing/fake-host';
import { PROCESSING_EVENT, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { addFeature } from '@/project/feature';
import { fileHelper } from '@/platform/bridge';
import { useMessageStore } from '@/platform/message-store';
import { usePrint } from '../entry/use-print';
import { DataSourceManage } from '../parameters/data-source-manage';
import { createMachine, type ScriptedMachine } from '../testing/scripted-machine';
import { cancelAfterAsking, restAfterChange } from './headers/stop-job';
import { useProcessingStore } from './processing-store';
import { useProcessStatus } from './use-process-status';

const ID = 'Marlo:1:20';
let ext: ScriptedMachine;
let store: ReturnType<typeof useProcessingStore>;
/** Ends the transfer that the machine is waiting for. */
let finishTransfer: () => void;

beforeEach(() => {
  setActivePinia(createPinia());
  ext = createMachine();
  ext.connected = true;
  DataSourceManage.init(ext, new Map(), () => {});
  const device = { ext, currentInstanceId: ID, deviceInfo: ext.deviceInfo, getExtById: () => ext };
  addFeature({ services: { device: device as never } });
  Object.defineProperty(ext, 'instanceId', { value: ID });
  store = useProcessingStore();
  store.addState(ID);
  const transfer = new Promise<void>(done => (finishTransfer = done));
  ext.genTaskId = async () => 'task';
  Object.defineProperty(ext, 'taskManager', {
    value: { getTask: () => ({ id: 'ours', getManifestData: async () => null }) },
  });
  ext.uploadGCode = onStart => onStart(() => transfer);
});

describe('sending a job', () => {
  it('ends with the machine at work, and takes no late end for a success', async () => {
    const sending = store.uploadGcode();
    await vi.waitFor(() => expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.UPLOAD));
    finishTransfer();
    await sending;
    expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.PROCESSING);
    expect(ext.hasUploadGcode).toBe(true);
    expect(ext.reactiveData.processing.isUploadingGCode).toBe(false);
  });

  it('leaves screens alone that show the next job by the time it ends', async () => {
    await ext.setProcessingVisible({ visible: true, enableDataSource: true });
    const sending = store.uploadGcode();
    await vi.waitFor(() => expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.UPLOAD));
    store.leaveScreens();
    await ext.setProcessingVisible({ visible: true, enableDataSource: true });
    finishTransfer();
    await sending;
    expect([store.currentState.stepName, ext.processing.enableDataSource]).toEqual(['', true]);
  });

  it('leaves the screens of a job that the machine refuses', async () => {
    ext.uploadGCode = async onStart => {
      await onStart(async () => {});
      store.enterProcessing(ext);
      ext.deviceInfo = { taskId: 'ours', currentStatus: PROCESSING_EVENT.IDLE };
      throw new Error('refused');
    };
    await expect(store.uploadGcode()).rejects.toThrow('refused');
    expect(store.currentState.stepName).toBe('');
  });

  it('frees Start when the connection is lost', async () => {
    const sending = Promise.resolve(store.uploadGcode()).catch(() => 'failed');
    await vi.waitFor(() => expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.UPLOAD));
    ext.connected = false;
    ext.emit('disconnect');
    await sending;
    expect(ext.reactiveData.processing.isUploadingGCode).toBe(false);
    expect(store.currentState.stepName).toBe('');
    finishTransfer();
    await new Promise(done => setTimeout(done));
    expect(ext.hasUploadGcode).toBe(false);
  });
});

it.each([
  [{ key: 'ext.nothing_to_process' }, 'ext.nothing_to_process'],
  [{ code: 'ENOSPC' }, 'editor.project.not_saved.full'],
  [new Error('unknown'), 'device.job.not_built'],
])('says why nothing is printed', async (error, text) => {
  const say = vi.spyOn(useMessageStore(), 'pushMessage').mockReturnValue(undefined as never);
  Object.assign(ext, { print: async () => Promise.reject(error as Error) });
  await expect(usePrint().print()).rejects.toBe(error);
  expect(say).toHaveBeenCalledExactlyOnceWith({ type: 'error', contentI18nKey: text });
});

it('makes a job once more, and not instead of the one that is prepared meanwhile', async () => {
  store.repeatProcess();
  expect(ext.againProcess).toBe(true);
  finishTransfer();
  await store.uploadGcode();
  expect(ext.againProcess).toBe(false);
});

it('waits for a machine that was lost as it should begin, and makes no job once more in place of the next', async () => {
  store.repeatProcess();
  ext.uploadGCode = async onStart => {
    await onStart(async () => {});
    store.enterProcessing(ext);
    ext.connected = false;
    ext.deviceInfo = { taskId: 'ours', currentStatus: PROCESSING_EVENT.DISCONNECT };
    throw new Error('lost');
  };
  await expect(store.uploadGcode()).rejects.toThrow('lost');
  expect([store.currentState.stepName, ext.hasUploadGcode]).toEqual([PROCESSING_STEP_NAMES.PROCESSING, true]);
  store.finishProcess();
  expect(ext.againProcess).toBe(false);
});

it('shows the job that runs in place of the one that is being prepared', async () => {
  const { processing } = ext.reactiveData;
  const isShown: boolean[] = [];
  await ext.setProcessingVisible({ visible: true, enableDataSource: true });
  ext.reactiveData.isInProcessing = true;
  ext.postOriginGcode2GcodeViewer = () => {};
  const scope = effectScope();
  scope.run(() =>
    watch(
      () => processing.visible,
      visible => isShown.push(visible),
    ),
  );
  await store.callProcessing(ID, '');
  await nextTick();
  scope.stop();
  // Only what opens asks for its drawing.
  expect(isShown).toEqual([false, true]);
  expect(ext.processing.enableDataSource).toBe(false);
});

it('tells how long a job took though the next one was looked at meanwhile', async () => {
  Object.assign(ext.config, { countTime: true });
  store.updateTotalTime(600);
  store.setStartTimer(ext);
  store.data[ID].timer!.setStart(600, 599);
  ext.reactiveData.isInProcessing = ext.hasUploadGcode = true;
  store.updateTotalTime(20);
  store.pauseTimer(ext);
  store.handleFinish(ext);
  expect(Math.round(store.getRealTimeUse(ext))).toBe(599);
});

it('counts down from what is left when the estimate comes in the middle of a job', () => {
  Object.assign(ext.config, { countTime: true });
  store.setStartTimer(ext);
  store.data[ID].timer!.setStart(-1, 60);
  ext.reactiveData.isInProcessing = ext.hasUploadGcode = true;
  store.updateTotalTime(600);
  expect(store.currentTimeUse).toBe(540_000);
  expect(store.getRealTimeUse(ext)).toBe(60);
  store.finishProcess();
});

it('keeps Start locked when a build that was left ends during the next one', async () => {
  const ends: (() => void)[] = [];
  const gcodeBuilder = {
    processGcode: async () => ({ code: 0, outputFile: `job ${ends.length}`, snapShotScale: 1 }),
    walkBorderGcode: () => new Promise<void>(done => ends.push(done)),
  };
  Object.defineProperty(ext, 'gcodeBuilder', { value: gcodeBuilder });
  const first = store.calculateGcode();
  await vi.waitFor(() => expect(ends).toHaveLength(1));
  await store.minimizePreview();
  const second = store.calculateGcode();
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  ends[0]();
  expect([await first, store.currentState.isCalculatedGCode]).toEqual([undefined, false]);
  ends[1]();
  expect([await second, store.currentState.isCalculatedGCode]).toEqual([{ code: 'job 1' }, true]);
});

it('shows the job that is being prepared though it is exported meanwhile', async () => {
  const ends: Record<string, () => void> = {};
  const processGcode = ({ isExportGcode }: { isExportGcode: boolean }) =>
    new Promise(done => {
      const outputFile = isExportGcode ? 'exported' : 'shown';
      ends[outputFile] = () => done({ code: 0, outputFile, snapShotScale: 1 });
    });
  Object.defineProperty(ext, 'gcodeBuilder', { value: { processGcode, walkBorderGcode: async () => {} } });
  const drawn = vi.spyOn(ext, 'afterCalculateGcode').mockResolvedValue();
  await ext.setProcessingVisible({ visible: true, enableDataSource: true });
  const shown = store.calculateGcode();
  const exported = store.calculateGcode({ isExportGcode: true });
  ends.exported();
  expect(await exported).toEqual({ code: 'exported' });
  expect(store.currentState.isCalculatedGCode).toBe(false);
  ends.shown();
  expect(await shown).toEqual({ code: 'shown' });
  expect(store.currentState.isCalculatedGCode).toBe(true);
  expect(drawn).toHaveBeenCalledExactlyOnceWith({ code: 'shown' });
});

it('takes neither the end of the last job nor somebody else’s job for the one that is being sent', async () => {
  const deviceInfo = reactive<{ currentStatus: PROCESSING_EVENT }>({ currentStatus: PROCESSING_EVENT.IDLE });
  addFeature({ services: { device: { ext, currentInstanceId: ID, deviceInfo, getExtById: () => ext } as never } });
  const isTrue = () => true;
  const scope = effectScope();
  scope.run(() => useProcessStatus(isTrue, isTrue));
  const report = async (status: PROCESSING_EVENT) => {
    deviceInfo.currentStatus = status;
    await nextTick();
  };
  await report(PROCESSING_EVENT.START_PROCESS);
  await report(PROCESSING_EVENT.FINISH_PROCESS);
  store.updateStepName(PROCESSING_STEP_NAMES.UPLOAD);
  await report(PROCESSING_EVENT.DISCONNECT);
  expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.UPLOAD);
  // Another computer was quicker.
  ext.deviceInfo = { taskId: 'theirs' };
  await report(PROCESSING_EVENT.START_PROCESS);
  expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.UPLOAD);
  ext.deviceInfo = { taskId: 'ours' };
  await report(PROCESSING_EVENT.PAUSE_PROCESS);
  expect(store.currentState.stepName).toBe(PROCESSING_STEP_NAMES.PROCESSING);
  scope.stop();
});

it('shows how its own job has ended while the machine works on somebody else’s', async () => {
  const deviceInfo = reactive<{ currentStatus?: PROCESSING_EVENT; taskId?: string }>({});
  addFeature({ services: { device: { ext, currentInstanceId: ID, deviceInfo, getExtById: () => ext } as never } });
  const isTrue = () => true;
  const scope = effectScope();
  const status = scope.run(() => useProcessStatus(isTrue, isTrue))!;
  const { START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT;
  for (const [taskId, currentStatus, shown] of [
    ['ours', START_PROCESS, START_PROCESS],
    ['ours', FINISH_PROCESS, FINISH_PROCESS],
    ['theirs', START_PROCESS, FINISH_PROCESS],
    ['theirs', PAUSE_PROCESS, FINISH_PROCESS],
    ['theirs', CANCEL_PROCESS, FINISH_PROCESS],
    // By the machine's own button.
    ['ours', START_PROCESS, START_PROCESS],
  ] as const) {
    ext.deviceInfo = { taskId, currentStatus };
    Object.assign(deviceInfo, { taskId, currentStatus });
    await nextTick();
    expect(status.value).toBe(shown);
  }
  scope.stop();
});

it.each([
  ['START_PROCESS', 'cancel', 'pause, ask, cancel'],
  ['START_PROCESS', 'go on', 'pause, ask, go on'],
  // Closed in haste: nothing lights the beam again.
  ['START_PROCESS', undefined, 'pause, ask'],
  // An order to continue may be on its way.
  ['PAUSE_PROCESS', undefined, 'pause, ask'],
  ['BEFORE_START', undefined, 'ask'],
] as const)('stops the beam before it asks (%s, answer %s)', async (status, answer, expected) => {
  const deeds: string[] = [];
  const deed = (name: string) => async () => void deeds.push(name);
  const ask = async () => {
    deeds.push('ask');
    return answer;
  };
  await cancelAfterAsking(
    { pause: deed('pause'), cancel: deed('cancel'), goOn: deed('go on') },
    { status: () => status, ask },
  );
  expect(deeds.join(', ')).toBe(expected);
});

it('lights no beam for a hand that is on its way to Pause, when somebody else has paused the machine', () => {
  const shown = ref('pause');
  const mayGoOn = restAfterChange(() => shown.value);
  const press = (after: number) => ({ detail: 1, timeStamp: performance.now() + after }) as MouseEvent;
  shown.value = 'continue';
  expect([press(-10), press(300), press(900)].map(mayGoOn)).toEqual([false, false, true]);
});

it('tells a machine to go on that could not hear of the pause', async () => {
  const goOn = vi.fn(async () => {});
  const pause = () => Promise.reject(new Error('away'));
  const answer = (ask: 'go on' | undefined) =>
    cancelAfterAsking({ pause, goOn, cancel: goOn }, { status: () => 'START_PROCESS', ask: async () => ask });
  await expect(answer(undefined)).rejects.toThrow('away');
  expect(goOn).not.toHaveBeenCalled();
  await answer('go on');
  expect(goOn).toHaveBeenCalledOnce();
});

it.each([true, false])('moves the head for framing only before the user’s eyes (tab in front: %s)', async isInFront => {
  host.answer = event => (event === 'IsActiveTab' ? isInFront : undefined);
  Object.assign(fileHelper, { readGcode: async () => 'G0' });
  Object.defineProperty(ext, 'gcodeBuilder', { value: { walkBorderGcode: async () => {} } });
  Object.assign(ext.taskManager, { tempTask: { border: 'border.gcode' } });
  ext.dataParser = {} as never;
  const move = vi.spyOn(ext, 'startWalkBorder').mockResolvedValue();
  await store.walkBorder({ running: false });
  expect(move).toHaveBeenCalledTimes(Number(isInFront));
});
