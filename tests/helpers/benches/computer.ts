import { type App, waitFor } from '../../app';
import { Maker } from '../maker';
import type { smallDisk } from '../small-disk';

export type Press = 'click' | 'doubleClick';

/** One that runs the application. */
export class Computer {
  app!: App;

  /** The disk holds its data, and may be full. */
  constructor(readonly disk?: ReturnType<typeof smallDisk>) {}

  tabBar = () => this.app.view('common');

  private async hand(): Promise<Maker> {
    return new Maker(this.app, await this.tabBar());
  }

  async showList(isOpen: boolean): Promise<void> {
    const isSo = (open: boolean) => document.getElementById('taskListButton')!.ariaExpanded === String(open);
    const isDone = async () => {
      if (await (await this.tabBar()).evaluate(isSo, isOpen)) return true;
      // As soon as no machine works any more, it may lie over the list.
      await this.leaveLostProjects();
      await (await this.hand()).clickIfThere('#taskListButton');
      return false;
    };
    await waitFor(isDone, `the list of jobs ${isOpen ? 'open' : 'closed'}`);
  }

  /** What has crashed before, the tab bar offers once it has begun anew and no machine works. */
  async leaveLostProjects(): Promise<void> {
    const bar = await this.tabBar();
    const isAsking = () => document.body.innerText.includes('Restore project');
    const isOver = async () => {
      if (!(await bar.evaluate(isAsking))) return true;
      const hand = await this.hand();
      // After a full disk the introduction may come once more, and lie over the question.
      await hand.pressIfThere('Skip', bar);
      await hand.pressIfThere('Discard', bar);
      return false;
    };
    await waitFor(isOver, 'the end of the question');
  }

  /** The buttons of a job in the list of jobs, which are there before it opens. */
  async offers(job: string): Promise<string[]> {
    const bar = await this.tabBar();
    return bar.evaluate(
      row => [...document.querySelectorAll(`${row} [aria-label]`)].map(button => button.ariaLabel!),
      `[data-job="${job}"]`,
    );
  }

  async pressInList(job: string, label: string, press: Press = 'click'): Promise<void> {
    await this.showList(true);
    await (await this.hand())[press](`[data-job="${job}"] [aria-label="${label}"]`);
  }
}
