/*
 * Turns a task of the history into the values that its entry displays, and into the fields that
 * usage events carry. Everything builds on `params`, which fills the gaps in what the task was
 * asked for; style, name and details are then looked up in the lists of the panel store. The task
 * comes in as a function and the results are computed, so they follow both a replaced task and
 * lists that arrive later.
 */
import { computed } from 'vue';
import { useImagoraPanelStore } from '../panel-store';
import { historyStatusMap, lookUp, type HistoryTask } from '../panel-types';
import { getImageSizeByRatio } from '../picture-sizes';
import { gl } from '../remote-texts';

/** Local time, as "2026/01/31 09:05:00". */
function dateFormat(seconds: number): string {
  // The service counts in seconds, `Date` in milliseconds. Months start at 0, hence the 1 added
  // below.
  const date = new Date(seconds * 1000);
  const pair = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), pair(date.getMonth() + 1), pair(date.getDate())].join('/');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(pair).join(':')}`;
}

/** What a task of the history is to be shown as. */
export function useHistoryTask(task: () => HistoryTask) {
  const store = useImagoraPanelStore();

  const params = computed(() => {
    const given = task().generated_param ?? {};
    // The order carries the meaning: the first text is the prompt, the second the text of the
    // logo.
    const [prompt, logoText] = given.text_prompts ?? [];
    const size =
      given.width && given.height ? { width: given.width, height: given.height } : getImageSizeByRatio('1:1');
    // The given values are spread first so that the completed ones win. A ratio outranks width and
    // height, which count only when both are there; otherwise the size is that of 1:1. A cutout is
    // one picture whatever `samples` says.
    return {
      ...given,
      scene: given.scene || task().scene,
      prompt: prompt?.text ?? '',
      logo_text: logoText?.text ?? '',
      image_count: given.is_cutout ? 1 : given.samples || 1,
      image_size: given.ratio ? getImageSizeByRatio(given.ratio) : size,
    };
  });
  const style = computed(() => store.styleList.find(({ key }) => key === params.value.style));
  // True for any scene that isn't in the list, so also for all of them while the list is still
  // empty.
  const isTextToImage = computed(() => !store.imageToImageList.some(({ scene }) => scene === params.value.scene));
  // Relies on the order of the numbers: 1 and 2 are below success, while 3 and 4 are ended.
  const isRunning = computed(() => task().status < historyStatusMap.success);
  const isInLine = computed(() => task().status === historyStatusMap.line && task().estimated_duration > 0);

  const details = computed(() => {
    const { scene, prompt, logo_text: text, logo_style } = params.value;
    // The table is searched by style, its type, the scene and `def`, in that order; the entry
    // found holds the choices among which `logo_style` is the key.
    const typography = lookUp(store.logoLayoutConfig, style.value, scene)?.find(({ key }) => key === logo_style);
    const isMixed = scene === 'ImageTextMix';
    // Rows without text are dropped at the end, so an empty string is the way to leave one out.
    return [
      { label: 'history.block.prompt', text: prompt },
      { label: 'history.block.text', text: isMixed ? text : '' },
      {
        label: 'history.block.typography',
        text: isMixed && typography ? gl(`generate.typography.${typography.name}`) : '',
      },
    ].filter(detail => detail.text);
  });
  const name = computed(() =>
    isTextToImage.value ? (style.value?.name ?? params.value.scene) : gl(`common.method.${params.value.scene}`),
  );
  const time = computed(() => {
    // Rounded up, so 61 seconds are shown as 2 minutes and a task in line never shows 0.
    const minutes = Math.ceil(task().estimated_duration / 60);
    return isInLine.value
      ? gl('history.block.remainingTime').replace('{min}', String(minutes))
      : dateFormat(task().created_at);
  });

  /** What usage events tell of the task. */
  const usage = () => {
    const { scene, style: key } = params.value;
    return {
      task_id: task().id,
      enter_source: store.enterSource,
      scene_key: scene,
      style_key: key,
      generate_way: key || scene,
    };
  };

  return { params, style, isTextToImage, isRunning, isInLine, details, name, time, usage };
}
