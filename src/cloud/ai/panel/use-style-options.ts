import { computed, watch } from 'vue';
import { useImagoraPanelStore } from '../panel-store';
import { lookUp, type PanelConfig } from '../panel-types';
import type { GenerationForm } from './generation-body';

const COST = 6;
const LONGEST_PROMPT = 300;
const LONGEST_EXTRA_TEXT = 15;

/** What can be chosen for a picture in the style that is chosen. */
export function useStyleOptions(form: GenerationForm, config: () => PanelConfig) {
  const store = useImagoraPanelStore();

  watch(
    () => [store.curSelectScene, store.curSelectStyle] as const,
    ([scene, style]) => Object.assign(form, { scene, style }),
    { immediate: true },
  );
  const style = computed(() => store.styleList.find(({ key }) => key === form.style));
  const method = computed(() => store.imageToImageList.find(({ scene }) => scene === form.scene));
  const settingsOf = <Entry>(table: Record<string, Entry | undefined>) => lookUp(table, style.value, form.scene);

  const promptSettings = computed(() => {
    const { propmtConfigMap: table } = config();
    return { ...table.def, ...(table[form.style] ?? table[form.scene]) };
  });
  const promptLength = computed(() => promptSettings.value.maxlength ?? LONGEST_PROMPT);
  const extraTextLength = computed(() => style.value?.logoTextLength ?? LONGEST_EXTRA_TEXT);
  watch(promptLength, longest => (form.prompt = form.prompt.slice(0, longest)));

  const ratioSettings = computed(() => settingsOf(config().imageRatioConfigMap));
  const ratios = computed(() => ratioSettings.value?.list ?? []);
  watch(
    () => [form.ratio, ratios.value] as const,
    ([ratio, list]) => {
      if (!list.some(({ key }) => key === ratio)) form.ratio = list[0]?.key ?? '1:1';
    },
    { immediate: true },
  );

  const countSettings = computed(() => settingsOf(config().imageCountConfigtMap));
  const counts = computed(() => (countSettings.value?.list ?? '').split(',').map(Number).filter(Boolean));
  watch(
    [countSettings, () => form.style, () => form.scene],
    () => (form.count = Number(countSettings.value?.def) || counts.value[0] || 1),
    { immediate: true, flush: 'sync' },
  );

  const typographies = computed(() =>
    style.value?.isShowLayoutSelect ? (settingsOf(store.logoLayoutConfig) ?? []) : [],
  );
  watch(typographies, list => (form.typography = list[0]?.key ?? ''), { immediate: true, flush: 'sync' });

  const credits = computed(() => settingsOf(config().imageCreditsConfigMap)?.normal ?? COST);
  const cost = computed(() => form.count * credits.value);

  return {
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
  };
}
