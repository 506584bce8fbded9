import { reactive, ref, watch } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { useUserStore } from '@/project/stores/user-store';
import { projectSource } from '@/recovery/project-source';
import { submitGenerate } from '../ai-service';
import { commitTask, type CommittedTask } from '../commit-task';
import { useImagoraPanelStore } from '../panel-store';
import type { GenerationParams, PanelConfig } from '../panel-types';
import { getImageRatioBySize, getImageSizeByRatio } from '../picture-sizes';
import { hasForbiddenWords } from '../prompts';
import { gl } from '../remote-texts';
import { sensorClickGenerate, sensorClickGenerateResult } from '../usage';
import { buildCommitBody, findMissing, hasExtraText, type GenerationForm } from './generation-body';
import { tellText } from './tell-text';
import { useStyleOptions } from './use-style-options';
/** Refusals by the service that the user can do something about. */
const NO_CREDITS = 80112;
const REFUSALS: Record<number, { text: string; reason: string }> = {
  80110: { text: 'generate.valid.maxtask', reason: 'maximumTask' },
  10003: { text: 'generate.valid.prompt', reason: 'prohibitWord' },
};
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
  const form = reactive<GenerationForm>({
    scene: '',
    style: '',
    prompt: '',
    extraText: '',
    ratio: '1:1',
    count: 1,
    typography: '',
    invert: false,
    groupStyle: config().groupPhotoStyleList[0]?.key ?? '',
    image: { url: '', width: 0, height: 0 },
  });
  const isSubmitting = ref(false);
  /** Grows with each press, and when somebody else signs in: what was begun before doesn't change the panel any more. */
  let round = 0;
  watch(
    () => user.userInfo.uid,
    () => {
      round++;
      isSubmitting.value = false;
    },
  );
  /** Why the last press was stopped before anything was sent. */
  let intercepted = '';

  const {
    typographies,
    cost,
    style,
    method,
    promptSettings,
    promptLength,
    extraTextLength,
    ratioSettings,
    ratios,
    counts,
    credits,
  } = useStyleOptions(form, config);

  // ---- sending

  const describe = () => ({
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

  /** Asks again before it says so. Where nobody answers, the service itself decides. */
  async function lacksCredits(): Promise<boolean> {
    if (store.userCredits >= cost.value) return false;
    try {
      await store.initUserCredits();
    } catch (error) {
      logger.warn('=> AI credits', error);
      return false;
    }
    return store.userCredits < cost.value;
  }

  /** The reason why nothing is sent, after the user has heard of it. */
  async function findObstacle(): Promise<string> {
    const missing = findMissing(form);
    if (missing) {
      tellText('warning', gl(missing));
      return gl(missing);
    }
    if (await lacksCredits()) {
      warnOfCredits();
      return 'insufficientPoints';
    }
    const reason = (await hasForbiddenWords(form.prompt.trim()))
      ? 'prohibitWord'
      : hasExtraText(form.scene) && (await hasForbiddenWords(form.extraText))
        ? 'prohibitWord(text)'
        : '';
    if (reason) tellText('warning', gl('generate.valid.prompt'));
    return reason;
  }

  async function generate(): Promise<void> {
    if (isSubmitting.value) return;
    isSubmitting.value = true;
    const mine = ++round;
    try {
      const press = describe();
      const obstacle = await findObstacle();
      if (mine !== round) return;
      if (obstacle) {
        intercepted = obstacle;
        sensorClickGenerate({ ...press, is_success: false, fail_reason: obstacle });
        return;
      }
      sensorClickGenerate(press);
      await commit(buildCommitBody(form, typographies.value.length > 0), press).finally(() => delay(SUBMIT_REST));
    } finally {
      if (mine === round) isSubmitting.value = false;
    }
  }

  async function commit(body: GenerationParams, press: object): Promise<void> {
    const { account } = projectSource();
    const [mine, sent] = [round, { ...body }];
    let task: CommittedTask;
    try {
      task = await commitTask(sent, account, async () => (await submitGenerate(sent, account.token)).data);
    } catch (error) {
      if (mine === round) refuse(error as { code?: number; data?: { task_id?: string; message?: string } }, press);
      return;
    } finally {
      void store.initUserCredits().catch((error: unknown) => logger.warn('=> AI credits', error));
    }
    // Its pictures wait in the history of who wanted them.
    if (mine !== round) return;
    intercepted = '';
    sensorClickGenerateResult({ task_id: task.task_id, is_success: true, fail_reason: '' });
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

  function refuse(error: { code?: number; data?: { task_id?: string; message?: string } }, press: object): void {
    logger.warn('=> AI picture', error);
    const refusal = REFUSALS[error.code ?? 0];
    if (error.code === NO_CREDITS) warnOfCredits();
    else if (refusal) tellText('warning', gl(refusal.text));
    else tellText('error', gl('generate.valid.server'));
    const reason = error.code === NO_CREDITS ? 'insufficientPoints' : refusal?.reason;
    if (reason) sensorClickGenerate({ ...press, is_success: false, fail_reason: reason });
    const { task_id = '', message = JSON.stringify(error) } = error.data ?? {};
    sensorClickGenerateResult({ task_id, is_success: false, fail_reason: message });
  }

  // ---- making a former one again

  /** Fills the form as it was for a task. */
  function refill(): void {
    const { scene = '', generated_param: params = {} } = store.curTaskData;
    store.updateCurSelect({ scene, style: params.style });
    // What hangs on the style has its first values now; the task's own ones come after them.
    Object.assign(form, { scene, style: params.style ?? '' });
    const ratio = params.ratio ?? getImageRatioBySize(params.width ?? 0, params.height ?? 0);
    const url = params.relief_image_path || params.face_image_path || '';
    Object.assign(form, {
      prompt: params.text_prompts?.[0]?.text ?? '',
      extraText: params.text_prompts?.[1]?.text ?? '',
      ratio,
      count: params.samples || 1,
      invert: params.invert ?? false,
      typography: params.logo_style || form.typography,
      groupStyle: params.sketch_type || form.groupStyle,
      image: { url, ...(url ? getImageSizeByRatio(ratio) : { width: 0, height: 0 }) },
    });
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

  return {
    form,
    isSubmitting,
    style,
    method,
    promptSettings,
    promptLength,
    extraTextLength,
    ratioSettings,
    ratios,
    counts,
    typographies,
    credits,
    cost,
    generate,
  };
}
