/*
 * Works out what the chosen style or scene offers, and corrects the form when a choice no longer
 * fits. StyleOptions keeps no results: its getters read the store, the configuration and the form
 * anew, so watchers can follow them. useStyleOptions first copies the store's selection into the
 * form, then sets ratio, count and typography by it. It has to run where its watchers can be
 * stopped again, such as in a component's setup or an effect scope.
 */
import { watch } from 'vue';
import { useImagoraPanelStore } from '../panel-store';
import { lookUp, type PanelConfig } from '../panel-types';
import type { GenerationForm } from './generation-body';

const COST = 6;
const LONGEST_PROMPT = 300;
const LONGEST_EXTRA_TEXT = 15;

/** What the service offers for the style that is chosen, or the way to start from a picture. */
class StyleOptions {
  private readonly store = useImagoraPanelStore();

  constructor(
    private readonly form: GenerationForm,
    private readonly config: () => PanelConfig,
  ) {}

  private find<Entry>(table: Record<string, Entry | undefined>): Entry | undefined {
    return lookUp(table, this.style, this.form.scene);
  }

  get style() {
    // Undefined when the form's style isn't in the list, as with an empty one; the getters below
    // then use the scene or their defaults.
    return this.store.styleList.find(({ key }) => key === this.form.style);
  }
  get method() {
    return this.store.imageToImageList.find(({ scene }) => scene === this.form.scene);
  }
  get promptSettings() {
    const { propmtConfigMap: table } = this.config();
    // The entry of the style hides that of the scene, and either lies over the defaults field by
    // field: without a maxlength of its own it keeps the default one.
    return { ...table.def, ...(table[this.form.style] ?? table[this.form.scene]) };
  }
  get promptLength(): number {
    return this.promptSettings.maxlength ?? LONGEST_PROMPT;
  }
  get extraTextLength(): number {
    return this.style?.logoTextLength ?? LONGEST_EXTRA_TEXT;
  }
  get ratioSettings() {
    return this.find(this.config().imageRatioConfigMap);
  }
  get ratios() {
    return this.ratioSettings?.list ?? [];
  }
  get countSettings() {
    return this.find(this.config().imageCountConfigtMap);
  }
  get counts(): number[] {
    // "1,2,4" gives [1, 2, 4]. An empty list splits into one empty string, which becomes 0 and is
    // dropped, as is whatever isn't a number.
    return (this.countSettings?.list ?? '').split(',').map(Number).filter(Boolean);
  }
  get typographies() {
    return (this.style?.isShowLayoutSelect && this.find(this.store.logoLayoutConfig)) || [];
  }
  /** Of one picture. */
  get credits(): number {
    return this.find(this.config().imageCreditsConfigMap)?.normal ?? COST;
  }
  get cost(): number {
    return this.form.count * this.credits;
  }
}

/** Keeps the form to what can be chosen. */
export function useStyleOptions(form: GenerationForm, config: () => PanelConfig): StyleOptions {
  const store = useImagoraPanelStore();
  const options = new StyleOptions(form, config);
  // This runs first and at once, so that the watchers below start from the selected scene and
  // style.
  watch(
    () => [store.curSelectScene, store.curSelectStyle] as const,
    ([scene, style]) => Object.assign(form, { scene, style }),
    { immediate: true },
  );
  // Cuts only when the limit itself changes, say from 300 to 100; it doesn't watch what is typed.
  watch(
    () => options.promptLength,
    longest => (form.prompt = form.prompt.slice(0, longest)),
  );
  watch(
    () => [form.ratio, options.ratios] as const,
    ([ratio, ratios]) => {
      // Setting the ratio can start this watcher again, but it settles: the new ratio is in the
      // list, or the list is empty and the ratio is 1:1 already.
      if (!ratios.some(({ key }) => key === ratio)) form.ratio = ratios[0]?.key ?? '1:1';
    },
    { immediate: true },
  );
  // At once: whoever fills in the values of a former picture does it after these.
  watch(
    [() => options.countSettings, () => form.style, () => form.scene],
    () => (form.count = Number(options.countSettings?.def) || options.counts[0] || 1),
    { immediate: true, flush: 'sync' },
  );
  watch(
    () => options.typographies,
    ([first]) => (form.typography = first?.key ?? ''),
    { immediate: true, flush: 'sync' },
  );
  return options;
}
