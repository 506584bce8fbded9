// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it, vi } from 'vitest';
import { compileLogFilter, isLogLineWanted } from '@/protocol/log-filter';
import { composeExpression, type LogCondition, type LogFilterLogic } from './filter-expression';
import { useFilterLogStore } from './filter-log-store';
import { toPlainFilter } from './plain-filter';

const told = vi.hoisted(() => vi.fn());
vi.mock('@/platform/view-messages', () => ({ postMessageToMain: told }));

const condition = (log: string, ...tags: LogCondition['tags']): LogCondition => ({ log, tags });
const error = condition('error');
const noTimeout = condition('timeout', 'INVERT');

it.each<[LogFilterLogic, LogCondition[], string, string[], string[]]>([
  ['OR', [error, noTimeout], '^(?!.*timeout)(?=.*(?:error)).*$', ['An ERROR\nat a line'], ['error: timeout', 'fine']],
  ['AND', [error, noTimeout], '^(?=.*error)(?!.*timeout).*$', ['error'], ['timeout, error', 'fine']],
  ['OR', [condition('a.b', 'CASE', 'WHOLE')], '(?-i:\\ba\\.b\\b)', ['see a.b'], ['see A.b', 'a.bc', 'axb']],
  ['OR', [condition('a+b')], 'a\\+b', ['A+B'], ['aab']],
  ['OR', [condition('x', 'INVERT'), condition('y', 'INVERT')], '^(?!.*x)(?!.*y)(?=.*(?:)).*$', ['a'], ['ax', 'by']],
])('keeps the lines that %s wants of %o', (logic, conditions, source, kept, dropped) => {
  expect(composeExpression(conditions, logic)).toBe(source);
  const filter = compileLogFilter(toPlainFilter(source));
  expect(kept.filter(text => isLogLineWanted(filter, ['=> tag', text]))).toEqual(kept);
  expect(dropped.filter(text => isLogLineWanted(filter, ['=> tag', text]))).toEqual([]);
});

beforeEach(() => {
  localStorage.clear();
  told.mockClear();
  setActivePinia(createPinia());
});
const lastTold = () => told.mock.lastCall?.[1] as { persist: boolean; config: { source: string } | null };

it('hands over the one tab that is switched on, and none when the tool is switched off', async () => {
  const store = useFilterLogStore();
  store.enable = true;
  store.addFilter('one', []);
  store.addTab();
  store.addFilter('two', []);
  expect(store.logFilterData.tabs.map(({ label }) => label)).toEqual(['Untitled', 'Untitled 1']);
  store.toggleTab(0, true);
  await vi.waitFor(() => expect(lastTold().config?.source).toBe('one'));
  store.toggleTab(1, true);
  await vi.waitFor(() => expect(lastTold().config?.source).toBe('two'));
  store.enable = false;
  await vi.waitFor(() => expect(lastTold().config).toBeNull());
});

it('begins anew when the last tab is removed', () => {
  const store = useFilterLogStore();
  store.logFilterData.persist = true;
  store.removeTab(store.activeTab.id);
  expect(store.logFilterData).toMatchObject({ persist: false, tabs: [{ label: 'Untitled', filters: [] }] });
});
