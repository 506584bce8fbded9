import type { Frame } from 'puppeteer-core';
import { waitFor } from '../app';

/** The states of all jobs, as the tab bar lists them. */
export const listedJobs = (bar: Frame): Promise<{ now: string[]; past: string[] }> =>
  bar.evaluate(async () => {
    const lists = await HxApi.postMessageToMain('COMMON_VIEW:GetLocalTasks');
    const states = (list: any[]) => list.map(({ currentStatus }) => currentStatus as string);
    return { now: states(lists.processingTasks), past: states(lists.historyTasks) };
  });

/** Presses a button in a row of the list that is open, as soon as it is offered. */
export async function pressInRow(bar: Frame, row: number, label: string): Promise<void> {
  const press = (index: number, name: string) => {
    const button = document.querySelectorAll('.task-item')[index]?.querySelector<HTMLElement>(`[aria-label="${name}"]`);
    button?.click();
    return Boolean(button);
  };
  await waitFor(() => bar.evaluate(press, row, label), `“${label}” in row ${row + 1}`);
}
