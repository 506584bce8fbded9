/*
 * Shows the application's processes in a floating view and lets that view act on them. While it is
 * open, a timer has `sendRows` take a reading through `readRows` and push it to the view. Requests
 * come back through `ipc`, where the ones that kill, close, ask for sorting or open tools by
 * target are answered only when the process manager's own view sends them. Each reading leaves its
 * pids and CPU times behind: the next one measures against them, and `killProcess` accepts no
 * other pids.
 */
import { readFile } from 'node:fs/promises';
import { PROCESS_MANAGER_CHANNELS } from '@/protocol/channels';
import type { ProcessRow, ProcessSorting } from '@/protocol/shell-processes';
import type { AppManager } from './app-manager';
import { PAGES } from './page-table';
import type { RequestContext } from './request-server';
import type { FrameProcess } from './shell/frame-processes';
import type { PageView } from './views/page-view';

const VIEW = 'process-manager';
const INTERVAL = 1500;
const SIZE = { width: 800, height: 300 };
const PAGE_BYTES = 4096;

/** Kilobytes in memory, where the system tells it cheaply. */
const readMemory = async (pid: number): Promise<number | undefined> => {
  if (process.platform !== 'linux') return undefined;
  const text = await readFile(`/proc/${pid}/statm`, 'utf8').catch(() => '');
  // The second field of `statm` is the resident set in pages: 25600 pages give 25600 * 4096 / 1024
  // = 102400 kilobytes. A failed read leaves an empty text, so the number is NaN and the result
  // undefined.
  const pages = Number(text.split(' ')[1]);
  return pages ? (pages * PAGE_BYTES) / 1024 : undefined;
};

/** The window that lists the application's processes; the developer tools of views hang on it too. */
export class ProcessManager {
  private view: PageView | undefined;
  private timer: NodeJS.Timeout | undefined;
  private sorting: ProcessSorting = { path: null, how: null };
  private frames: FrameProcess[] = [];
  private last = new Map<number, { cpuTime: number; at: number }>();
  /**
   * Pids of the latest reading. The set is empty until the first one ends, so `killProcess`
   * refuses everything before that.
   */
  private pids = new Set<number>();

  constructor(private readonly app: AppManager) {
    const { ipc } = app;
    const fromOwnPage = ({ viewName }: RequestContext) => viewName === VIEW;
    ipc.on(PROCESS_MANAGER_CHANNELS.KILL_PROCESS, (context, pid: number) => {
      if (fromOwnPage(context)) this.killProcess(pid);
    });
    ipc.on(PROCESS_MANAGER_CHANNELS.OPEN_DEV_TOOLS, (context, target: string) => {
      if (fromOwnPage(context)) void app.shell.openDevTools(target).catch(console.warn);
    });
    ipc.on('TOGGLE_PROCESS_MANAGER', () => (this.view ? this.close() : this.open()));
    ipc.on('CLOSE_PROCESS_MANAGER', context => fromOwnPage(context) && this.close());
    ipc.injectIPCHandler({
      [PROCESS_MANAGER_CHANNELS.DEFAULT_SORTING]: context => (fromOwnPage(context) ? this.sorting : undefined),
      TOGGLE_DEV_TOOL: (_, { id }: { id: string }) => app.shell.toggleDevTools(id),
    });
  }

  open({ defaultSorting = { path: null, how: null } }: { defaultSorting?: ProcessSorting } = {}): void {
    const { viewManager } = this.app.winManager;
    // An open window is only raised; the sorting passed with this call is dropped.
    if (this.view) return viewManager.setTopView(VIEW);
    this.sorting = defaultSorting;
    const options = { id: VIEW, name: VIEW, url: PAGES.processManager, initialBounds: SIZE, background: '#ffffff' };
    this.view = viewManager.createFloatingView({ ...options, layer: 'screen' });
    this.timer = setInterval(() => void this.sendRows(), INTERVAL);
    // The timer first fires after a full interval, so the first rows are asked for here.
    void this.sendRows();
  }

  close(): void {
    clearInterval(this.timer);
    if (this.view) this.app.winManager.viewManager.deleteView(VIEW);
    // A reading still under way finds no view when it ends, and its rows are dropped.
    this.view = undefined;
  }

  /** Ends a process of the list, and no other. */
  killProcess(pid: number): void {
    // The host's own pid is in the set too, since `readRows` lists it, so it needs a check of its
    // own.
    if (!this.pids.has(pid) || pid === process.pid) return console.warn('=> no process of ours', pid);
    console.log('=> will-kill-process', pid);
    process.kill(pid);
    console.log('=> killed-process', pid);
  }

  async readRows(): Promise<ProcessRow[]> {
    const { shell } = this.app;
    const { user, system } = process.cpuUsage();
    // `cpuUsage` counts microseconds; dividing by 1e6 gives seconds.
    const host = { pid: process.pid, type: 'host', cpuTime: (user + system) / 1e6 };
    const processes = [host, ...(await shell.processes())];
    const pids = new Set(processes.map(({ pid }) => pid));
    // Asking which frame lives where takes the browser a while, so it is asked only when processes come or go.
    if (pids.size !== this.pids.size || [...pids].some(pid => !this.pids.has(pid)))
      this.frames = await shell.frameProcesses();
    // Set only after the frames have arrived: if asking for them fails, the old set stays and the
    // next reading sees the difference again.
    this.pids = pids;
    const at = performance.now();
    const rows = processes.map(async ({ pid, type, cpuTime }): Promise<ProcessRow> => {
      const before = this.last.get(pid);
      this.last.set(pid, { cpuTime, at });
      // Seconds over milliseconds, so 1e5 is 1000 for the unit times 100 for percent: 0.3 s used
      // within 1500 ms gives 20. A pid seen for the first time has nothing to compare with and
      // shows 0.
      const percentCPUUsage = before ? ((cpuTime - before.cpuTime) / (at - before.at)) * 1e5 : 0;
      const pages = this.frames.filter(frame => frame.pid === pid);
      return {
        pid,
        type,
        cpu: { percentCPUUsage },
        memory: { workingSetSize: await readMemory(pid) },
        ...(pages.length > 0 && { webContents: pages.map(describePage) }),
      };
    });
    return Promise.all(rows);
  }

  private async sendRows() {
    const rows = await this.readRows().catch(error => console.warn('=> process figures', error));
    if (rows) this.view?.sendToChannel(PROCESS_MANAGER_CHANNELS.DATA, rows);
  }
}

const describePage = ({ target, url, pid }: FrameProcess) => {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  // Addresses that can't be parsed or aren't http(s) get an empty domain and so count as `frame`
  // below.
  const URLDomain = address?.protocol.startsWith('http') ? address.hostname : '';
  // Web pages lie in frames of our views.
  const type = URLDomain.endsWith('.loomwork.localhost') ? 'browserView' : 'frame';
  return { type, id: target, pid, URL: url, URLDomain };
};
