// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it, vi } from 'vitest';
import { computed, ref, shallowRef } from 'vue';
import '@/project/testing/fake-host';
import type { Material } from '@/protocol/materials';
import { useMessageStore } from '@/platform/message-store';
import { assignValues, deviceValues } from '@/project/device-values';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { ActionType, HistoryEventEmitterType } from '@/project/history/names';
import { OperationSourceType } from '@/recovery/sync-names';
import { recognition } from './recognition';
import { recognitionState } from './recognition-state';

/** The texts of the codes in each picture, in the test's hand. */
let answerCodes: ((keys: string[]) => void)[] = [];
/**
 * The mocked main view gives this answer to whatever message the code posts, so it decides here
 * whether a single find is applied without asking.
 */
let isAutomatic = false;
/**
 * Runs before the mocked configuration is handed out. A test that swaps in a pending promise holds
 * the run at the point where no picture has been read yet.
 */
let allow = async () => {};
vi.mock('./read-picture', () => ({
  // Each reading stays pending until the test calls its resolver, so a test can let the codes of
  // an older picture arrive after a newer run has begun.
  readQrKeys: () => new Promise<string[]>(resolve => answerCodes.push(resolve)),
  cutOutSheet: async () => undefined,
}));
vi.mock('@/platform/services/materials-service', async original => ({
  ...(await original<object>()),
  getKvxFrontConfig: async () => {
    await allow();
    return { 'material-qr': { open: true } };
  },
  // The service knows no keys, so what a test finds has to come from the list that it gave to
  // begin.
  getMaterialsByKeys: async () => [],
}));
vi.mock('@/platform/view-messages', async original => ({
  ...(await original<object>()),
  postMessageToMain: async () => isAutomatic,
}));

/**
 * The smallest record that fits the machine: its device code equals the productID that begin
 * supplies, and it has exactly one processing mode.
 */
const forMode = (id: number, mode: string): Material => ({
  id,
  machineParas: [{ deviceMode: { code: 'Marlo' }, processingMode: { code: mode } }],
});

/**
 * Builds the actions on a fresh state. Mode values and material ids land in the same array, so a
 * test can check their order too. The onApplied callback runs inside updateMaterial, where a test
 * can add a history step as part of the applying.
 */
function begin(materials: Material[], onApplied = () => {}) {
  const state = recognitionState();
  const applied: string[] = [];
  const actions = recognition(state, {
    localMaterial: shallowRef(materials),
    productID: computed(() => 'Marlo'),
    setDeviceFormValues: shallowRef(async (_key: string, { value }: any) => void applied.push(value)),
    selectedType: ref<string>(),
    confirmSelectedType: ref<string>(),
    importProjectMaterial: () => {},
    updateMaterial: id => {
      applied.push(String(id));
      onApplied();
    },
  });
  const shown = () => state.qrRecommendMaterialDetailList.value.map(({ id }) => id);
  return { state, actions, applied, shown };
}
/**
 * The resolver exists only once the run has got past the configuration and asked for the codes.
 * Without this wait answerCodes[0] would still be undefined.
 */
const codesAsked = (count: number) => vi.waitFor(() => expect(answerCodes).toHaveLength(count));

beforeEach(() => {
  setActivePinia(createPinia());
  // The array belongs to the module, so resolvers of an earlier test would otherwise upset the
  // counts that codesAsked waits for.
  answerCodes = [];
  isAutomatic = false;
  assignValues(deviceValues, { mode: 'LASER_PLANE', material: 0 });
  // The modes that the machine offers. The last test relies on SCREEN_PRINT not being among them.
  const processingModes = [{ value: 'LASER_PLANE' }, { value: 'LASER_CYLINDER' }];
  neighbours.device = { ext: { processingModes, reactiveData: { processing: { visible: false } } } as never };
});

it('uses nothing of a run that a step of the user or a newer picture has ended', async () => {
  const { state, actions, shown } = begin([forMode(1, 'LASER_PLANE'), forMode(2, 'LASER_PLANE')]);
  const first = actions.identityMaterial('first.jpg');
  await codesAsked(1);
  // Stands for a step of the user: identityMaterial listens to this event while it runs, and its
  // cancelling sets the status back before emit returns.
  useOperationStore().historyManager.emit(HistoryEventEmitterType.BEFORE_EXEC);
  expect(state.recognitionMaterialStatus.value).toBe('idle');
  const second = actions.identityMaterial('second.jpg');
  await codesAsked(2);
  // The codes of the first picture come late. They must not fill the list, and the end of the
  // first run must not reset the status, which belongs to the second by now.
  answerCodes[0](['1']);
  await first;
  expect([shown(), state.recognitionMaterialStatus.value]).toEqual([[], 'auto']);
  answerCodes[1](['2']);
  await second;
  expect([shown(), state.qrRecommendMaterialModalVisible.value]).toEqual([[2], true]);
  expect(state.recognitionMaterialStatus.value).toBe('idle');
});

it('gives way to the user also while the service is slow to allow it', async () => {
  let answer!: () => void;
  // The configuration stays unanswered until the test calls answer, so the user's step falls into
  // the wait before any picture is read.
  allow = () => new Promise(resolve => (answer = resolve));
  const run = begin([forMode(1, 'LASER_PLANE')]).actions.identityMaterial('a.jpg');
  useOperationStore().historyManager.emit(HistoryEventEmitterType.BEFORE_EXEC);
  answer();
  // The setup before each test doesn't reset this function, so a pending one would hold up the
  // tests that follow.
  allow = async () => {};
  // Whichever comes first ends the wait: the run giving up as it should, or a reading that was
  // started after all, which the expectation below would then catch.
  await Promise.race([run, codesAsked(1)]);
  expect(answerCodes).toEqual([]);
});

it('asks when there are several, and applies one alone with its mode when the user wants that', async () => {
  isAutomatic = true;
  const { actions, applied, shown } = begin([forMode(1, 'LASER_PLANE'), forMode(2, 'LASER_CYLINDER')]);
  const several = actions.identityMaterial('a.jpg');
  await codesAsked(1);
  // Two usable materials lead to the list even though automatic applying is on. Nothing is applied
  // until the user chooses.
  answerCodes[0](['1', '2']);
  await several;
  expect([shown(), applied]).toEqual([[1, 2], []]);
  const one = actions.identityMaterial('b.jpg');
  await codesAsked(2);
  answerCodes[1](['2']);
  await one;
  // The machine stands on LASER_PLANE while material 2 knows only LASER_CYLINDER, so the mode is
  // set first and the material second.
  expect(applied).toEqual(['LASER_CYLINDER', '2']);
});

it('takes back only its own steps, and nothing where it made none', async () => {
  isAutomatic = true;
  const history = useOperationStore();
  const undone: string[] = [];
  const push = (opeName: string) =>
    history.push({
      opeName,
      sourceType: OperationSourceType.MATERIAL,
      actionType: ActionType.DATA_CHANGE,
      canvasInfo: { id: 'c' },
      objectInfoList: [],
      undo: () => void undone.push(opeName),
      redo: () => {},
    });
  // A step from before the recognition. It lies on top of the history when the first notice is
  // clicked and has to survive that.
  push('earlier');
  const applyAndUndo = async (onApplied?: () => void) => {
    const { actions } = begin([forMode(2, 'LASER_PLANE')], onApplied);
    const run = actions.identityMaterial('a.jpg');
    await codesAsked(1);
    // Taking the resolver out empties the array again, so codesAsked(1) also holds for the second
    // call.
    answerCodes.shift()!(['2']);
    await run;
    // The newest message is the notice about the applied material, and its link takes the applying
    // back.
    const { render } = Object.values(useMessageStore().list).at(-1)!;
    await render!.link.onClick!();
  };
  // Applying adds no history step here, so the link has nothing of its own to undo.
  await applyAndUndo();
  expect(undone).toEqual([]);
  await applyAndUndo(() => push('material'));
  expect(undone).toEqual(['material']);
});

it('refuses a material for which the machine has no mode, and leaves the present one alone', async () => {
  const { actions, applied } = begin([]);
  expect(await actions.applyMaterialAdjustProcessingMode(forMode(3, 'SCREEN_PRINT'))).toBe(false);
  expect(applied).toEqual([]);
  const { list } = useMessageStore();
  expect(Object.values(list).map(({ contentI18nKey }) => contentI18nKey)).toEqual(['v2_4.materials_try_recognizing']);

  // Material 1 is now the present one, and the picture's only code names it too. The run ends
  // without a list and without applying it again.
  assignValues(deviceValues, { mode: 'LASER_PLANE', material: 1 });
  const known = begin([forMode(1, 'LASER_PLANE')]);
  const run = known.actions.identityMaterial('c.jpg');
  await codesAsked(1);
  answerCodes[0](['1']);
  await run;
  expect([known.shown(), known.applied]).toEqual([[], []]);
});
