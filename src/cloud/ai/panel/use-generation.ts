import { reactive, ref, watch } from 'vue';
import { delay } from '@/platform/async';
import { Attempts } from '@/protocol/attempts';
import { logger } from '@/platform/logger';
import { useUserStore } from '@/project/stores/user-store';
import { projectSource } from '@/recovery/project-source';
import { submitGenerate } from '../ai-service';
import { commitTask, type CommittedTask } from '../commit-task';
import { useImagoraPanelStore } from '../panel-store';
import type { GenerationParams, PanelConfig } from '../panel-types';
import { sensorClickGenerate, sensorClickGenerateResult } from '../usage';
import { findObstacle } from './find-obstacle';
import { blankForm, buildCommitBody, formOfTask } from './generation-body';
import { tellRefusal, type Refusal } from './tell-refusal';
import { useStyleOptions } from './use-style-options';

/** The history shows first, then its new task. */
const STEP = 100;
const SUBMIT_REST = 300;

interface Surroundings {
  config: () => PanelConfig;
  warnOfCredits(): void;
  /** A task was committed; the history has come to the front. */
  onGenerate(): void;
}

/** The form for new pictures: what can be chosen follows the style, and what is chosen goes to the service. */
export function useGeneration({ config, warnOfCredits, onGenerate }: Surroundings) {
  const store = useImagoraPanelStore();
  const user = useUserStore();
  const form = reactive(blankForm(config().groupPhotoStyleList[0]?.key));
  const options = useStyleOptions(form, config);
  const isSubmitting = ref(false);

  const presses = new Attempts();
  // What somebody else has begun doesn't change the panel any more.
  watch(
    () => user.userInfo.uid,
    () => {
      presses.leave();
      isSubmitting.value = false;
    },
  );

  // ---- sending

  /** Why the last press was stopped before anything was sent. */
  let intercepted = '';
  const describePress = () => ({
    enter_source: store.enterSource,
    generate_way: form.scene,
    text_label: form.style,
    is_success: true,
    fail_reason: '',
    generated_sheets: form.count,
    generated_proportion: form.ratio,
    msg: form.prompt,
    is_intercept: Boolean(intercepted),
    is_intercept_reason: intercepted,
    is_invert: Number(form.invert),
    scene_key: form.scene,
    style_key: form.style,
    typography: form.typography,
  });

  async function generate(): Promise<void> {
    if (isSubmitting.value) return;
    isSubmitting.value = true;
    const isLast = presses.begin();
    try {
      const press = describePress();
      const obstacle = await findObstacle(form, () => options.cost, warnOfCredits);
      if (!isLast()) return;
      if (obstacle) {
        intercepted = obstacle;
        sensorClickGenerate({ ...press, is_success: false, fail_reason: obstacle });
        return;
      }
      sensorClickGenerate(press);
      const body = buildCommitBody(form, options.typographies.length > 0);
      await commit(body, press, isLast).finally(() => delay(SUBMIT_REST));
    } finally {
      if (isLast()) isSubmitting.value = false;
    }
  }

  async function commit(body: GenerationParams, press: object, isLast: () => boolean): Promise<void> {
    const { account } = projectSource();
    const sent = { ...body };
    let task: CommittedTask;
    try {
      task = await commitTask(sent, account, async () => (await submitGenerate(sent, account.token)).data);
    } catch (error) {
      logger.warn('=> AI picture', error);
      if (isLast()) tellRefusal(error as Refusal, press, warnOfCredits);
      return;
    } finally {
      void store.initUserCredits().catch((error: unknown) => logger.warn('=> AI credits', error));
    }
    // Its pictures wait in the history of who wanted them.
    if (!isLast()) return;
    intercepted = '';
    sensorClickGenerateResult({ task_id: task.task_id, is_success: true, fail_reason: '' });
    await showInHistory(task, body);
  }

  async function showInHistory(task: CommittedTask, body: GenerationParams): Promise<void> {
    store.updateShowModule('history');
    await delay(STEP);
    onGenerate();
    await delay(STEP);
    store.createHistoryItem({
      id: task.task_id,
      result: [],
      status: 1,
      estimated_duration: task.estimated_duration ?? 0,
      generated_param: { ...body },
      scene: body.scene,
      dislike_status: true,
      created_at: Math.floor(Date.now() / 1000),
    });
  }

  // ---- making a former one again

  function refill(): void {
    const { scene = '', generated_param: params = {} } = store.curTaskData;
    store.updateCurSelect({ scene, style: params.style });
    // What hangs on the style has its first values now; the task's own ones come after them.
    Object.assign(form, { scene, style: params.style ?? '' });
    Object.assign(form, formOfTask(params));
  }
  watch(
    () => store.reGenerateOnOff,
    isOn => {
      if (!isOn) return;
      refill();
      store.updateReGenerateOnOff(false);
    },
    { immediate: true },
  );

  return { form, options, isSubmitting, generate };
}
