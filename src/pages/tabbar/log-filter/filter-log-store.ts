import { useStorage } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed, ref, watch } from 'vue';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { composeExpression, type LogCondition, LogFilterLogic, type LogFilterTag } from './filter-expression';

export interface FilterTab {
  id: string;
  label: string;
  filters: LogCondition[];
  logic?: LogFilterLogic;
  enable: boolean;
}

interface LogFilterData {
  tabs: FilterTab[];
  /** Whether the filter outlives the run. */
  persist: boolean;
  /** Whether the tool is there at all. */
  enable: boolean;
}

const KEY = 'kvx-filter-log-store';
const UNTITLED = 'Untitled';
export const MAX_TABS = 10;

const createTab = (label = UNTITLED): FilterTab => ({
  id: `tab-${Date.now()}-${Math.floor(Math.random() * 1000)}`,
  label,
  filters: [],
  logic: LogFilterLogic.OR,
  enable: false,
});
const createData = (): LogFilterData => ({ tabs: [createTab()], persist: false, enable: false });

/** The developers' filters of the log, and which of them the host and all pages follow. */
export const useFilterLogStore = defineStore('filterLog', () => {
  const data = useStorage<LogFilterData>(KEY, createData, localStorage, {
    writeDefaults: false,
    deep: true,
    mergeDefaults: true,
    onError: error => logger.error('=> log filter', error),
  });
  const activeTabIndex = ref(0);

  const activeTab = computed(() => data.value.tabs[activeTabIndex.value]);
  const enableTab = computed(() => data.value.tabs.find(tab => tab.enable));
  const expressionOf = (tab: FilterTab | undefined) => tab && composeExpression(tab.filters, tab.logic);
  const activeTabRegexPattern = computed(() => expressionOf(activeTab.value));
  const enabledExpression = computed(() => expressionOf(enableTab.value));

  const enable = computed({
    get: () => Boolean(data.value.enable),
    set(isOn) {
      data.value.enable = isOn;
      if (!isOn) for (const tab of data.value.tabs) tab.enable = false;
    },
  });

  function reset(): void {
    Object.assign(data.value, { tabs: [createTab()], persist: false });
    activeTabIndex.value = 0;
  }

  function addTab(): void {
    const labels = new Set(data.value.tabs.map(({ label }) => label));
    let label = UNTITLED;
    for (let number = 1; labels.has(label); number++) label = `${UNTITLED} ${number}`;
    data.value.tabs.push(createTab(label));
    activeTabIndex.value = data.value.tabs.length - 1;
  }

  function removeTab(ids: string | string[]): void {
    const gone = [ids].flat();
    data.value.tabs = data.value.tabs.filter(({ id }) => !gone.includes(id));
    if (data.value.tabs.length === 0) reset();
    activeTabIndex.value = Math.min(activeTabIndex.value, data.value.tabs.length - 1);
  }

  function setActiveTab(index: number): void {
    activeTabIndex.value = index;
  }

  function renameTab(index: number, label: string): void {
    const tab = data.value.tabs[index];
    if (tab) tab.label = label;
  }

  /** At most one filter is in effect. */
  function toggleTab(index: number, isOn: boolean): void {
    data.value.tabs.forEach((tab, place) => (tab.enable = isOn && place === index));
  }

  function addFilter(log: string, tags: LogFilterTag[]): void {
    activeTab.value?.filters.push({ log, tags });
  }

  function removeFilter(index: number): void {
    activeTab.value?.filters.splice(index, 1);
  }

  function clearAllFilters(): void {
    if (activeTab.value) activeTab.value.filters = [];
  }

  // What isn't to be kept ends with the run.
  if (!data.value.persist && localStorage.getItem(KEY)) reset();

  /** Rewriting an expression takes code that is only fetched when there is one. */
  async function handOver(source: string | undefined, persist: boolean): Promise<void> {
    let config = null;
    try {
      if (source) config = (await import('./plain-filter')).toPlainFilter(source);
      if (source) logger.info('生成的正则表达式:', source);
    } catch (error) {
      logger.error('正则表达式生成错误:', error);
    }
    if (source !== enabledExpression.value || persist !== data.value.persist) return;
    await postMessageToMain('SET_LOG_FILTER_REGEX', { persist, config });
  }
  watch(
    [enabledExpression, () => data.value.persist],
    ([source, persist]) =>
      void handOver(source, persist).catch((error: unknown) => logger.error('=> log filter', error)),
    { immediate: true },
  );

  return {
    logFilterData: data,
    activeTabIndex,
    activeTab,
    activeTabRegexPattern,
    enableTab,
    enable,
    addTab,
    removeTab,
    setActiveTab,
    renameTab,
    toggleTab,
    addFilter,
    removeFilter,
    clearAllFilters,
    reset,
  };
});
