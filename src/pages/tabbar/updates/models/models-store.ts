/*
 * Holds the state of the dialog that updates the batch fill models and drives the package through
 * its steps. checkSupport looks for an update at the start, offer does so when a project needs the
 * models, and both go through check. startUpdateModels then moves step from download to install to
 * success, or to fail with a reason. A project that had to wait is told at the end, provided the
 * dialog is still open.
 */
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { delay } from '@/platform/async';
import { LaterReminder } from '@/platform/later-reminder';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { ExtIndexDBWrapper } from '@/devices/used-devices';
import type { TextKey } from '@/texts/text-keys';
import { CANCELLED, ModelFailure, ModelPackage } from './model-package';

export const ModelsUpdateStep = { INFO: 0, DOWNLOAD: 1, INSTALL: 2, SUCCESS: 3, FAIL: 4 } as const;
export type ModelsUpdateStep = (typeof ModelsUpdateStep)[keyof typeof ModelsUpdateStep];

const SHOWN_AT_END = 3000;
const modelsLaterRemind = new LaterReminder('KVX_UPDATE_MODELS');

/** The models of batch fill: whether there are newer ones, and the dialog that fetches them with the user's leave. */
export const useModelsStore = defineStore('modelsStore', () => {
  const models = new ModelPackage('batchFill');
  const { cloudData, localData, needUpdateModels } = models;
  /** The package concerns this user. */
  const show = ref(false);
  const updateShow = ref(false);
  const shouldUpdate = ref(false);
  const checkingUpdate = ref(false);
  const step = ref<ModelsUpdateStep>(ModelsUpdateStep.INFO);
  const progress = ref(0);
  const projectId = ref('');
  // Where it went wrong and why, since step itself is Fail by then.
  const fail = shallowRef<{ step: ModelsUpdateStep; reason: TextKey }>();

  const latestVersion = computed(() => cloudData.value?.version ?? '');
  const forceUpdate = computed(() => cloudData.value?.advice === 1);
  /** There is no package here, or not all of it. */
  const needUpdate = computed(() => !models.isComplete);
  const checkIgnoreUpdate = () => modelsLaterRemind.holds(latestVersion.value);

  async function check(): Promise<void> {
    checkingUpdate.value = true;
    try {
      shouldUpdate.value = await models.check();
    } catch (error) {
      logger.error('=> smart fill models', error);
      // Passed on after logging, so that each caller decides. checkSupport and offer carry on with
      // what was known before.
      throw error;
    } finally {
      checkingUpdate.value = false;
      show.value = true;
    }
  }

  /** At the start, for those whose machine can make use of it. */
  async function checkSupport(): Promise<void> {
    // Whoever is quick may be fetching them already.
    if (!updateShow.value) await models.clearTemp();
    const machines = await ExtIndexDBWrapper.getInstance().getAllData();
    // Without such a machine the service isn't asked at all from here.
    if (!machines.some(({ batchFillSupport }) => batchFillSupport === true)) return;
    show.value = true;
    // Not awaited, so the start isn't held up. The error has been logged already; the empty catch
    // only keeps the rejection from going unhandled.
    check().catch(() => {});
  }

  function changeUpdateShow(next: { show: boolean; step?: ModelsUpdateStep; projectId?: string }): void {
    // Only opening sets the step and progress back. Closing leaves them as they are but clears the
    // project.
    if (next.show) {
      step.value = next.step ?? ModelsUpdateStep.INFO;
      progress.value = 0;
    }
    projectId.value = next.projectId ?? '';
    updateShow.value = next.show;
  }

  /** A project is about to use the models. Whether it has to wait for the dialog. */
  async function offer(project: string): Promise<boolean> {
    // A function and not a value, because the check below can change the answer. Having put the
    // update off counts only if it is optional and the package here is complete.
    const isDue = () => shouldUpdate.value && (forceUpdate.value || needUpdate.value || !checkIgnoreUpdate());
    // Asks the service again only when models are missing here. If that fails too, nothing is due
    // and the project doesn't have to wait.
    if (!isDue() && needUpdate.value) await check().catch(() => {});
    if (isDue()) changeUpdateShow({ show: true, projectId: project });
    return isDue();
  }

  async function startUpdateModels(): Promise<void> {
    step.value = ModelsUpdateStep.DOWNLOAD;
    try {
      const files = await models.download(percent => (progress.value = percent));
      step.value = ModelsUpdateStep.INSTALL;
      await models.install(files);
      step.value = ModelsUpdateStep.SUCCESS;
      shouldUpdate.value = false;
    } catch (error) {
      // A cancel is the user's own doing and isn't shown as a failure.
      if ((error as Error).message === CANCELLED) return;
      logger.error('=> smart fill models', error, (error as Error).cause);
      const reason = error instanceof ModelFailure ? error.reason : 'v2_2.download_failed';
      // Has to come before step changes, or it would name Fail instead of the step that failed.
      fail.value = { step: step.value, reason };
      step.value = ModelsUpdateStep.FAIL;
      return;
    }
    await delay(SHOWN_AT_END);
    // In these three seconds the user may have closed the dialog or started again. Then there is
    // nothing left to close, and the project isn't told.
    if (step.value !== ModelsUpdateStep.SUCCESS || !updateShow.value) return;
    if (projectId.value)
      void postMessageToMain(PROJECT_VIEW_EVENT.ModelsUpdated, { projectId: projectId.value }).catch(logger.error);
    // Comes after the message, because closing clears projectId.
    changeUpdateShow({ show: false });
  }

  return {
    cloudData,
    localData,
    needUpdateModels,
    show,
    updateShow,
    shouldUpdate,
    checkingUpdate,
    step,
    progress,
    fail,
    latestVersion,
    forceUpdate,
    needUpdate,
    version: computed(() => localData.value.version),
    checkIgnoreUpdate,
    check,
    checkSupport,
    changeUpdateShow,
    offer,
    startUpdateModels,
    /** The settings' way, which asks no more. */
    download(): void {
      // No project is given here, so none is told when the update has succeeded.
      changeUpdateShow({ show: true, step: ModelsUpdateStep.DOWNLOAD });
      void startUpdateModels();
    },
    cancelDownload: () => models.cancelDownload(),
    putOff(): void {
      modelsLaterRemind.putOff(latestVersion.value);
      changeUpdateShow({ show: false });
    },
  };
});
