import { COMMAND } from '@/protocol/machine-commands';
import { CONNECT_TYPE } from '@/protocol/processing';
import { type Site, world } from '@/host/devices/testing/virtual-network';
import type { FileWriter } from '../../../simulator/machine/file-writer';
import type { Computer } from './computer';
import type { Page } from './page';
import { type Job, story } from './story';
import { TimedMachine } from './timed-machine';

const { tell, blame } = story;

/** How long after a press its order may come. No order lives longer than three seconds. */
const LATE = 5000;
/** Another order that takes this one back may be right behind it. */
const SOON = 500;
/** A brake and the wish to go on that follow each other this closely may arrive in either order. */
const CROSSING = 1000;
/** How long after somebody has touched the machine what it does may still come from that. */
const BY_HAND = 300;

/** The way round a job, which a machine shows until nobody wants it any more. */
interface Framing {
  /** Those that have told it to. */
  pages: Set<Page>;
  /** Whose application sees to its end. */
  by: Computer;
  isOver: boolean;
  /** That application has ended while the machine was out of reach. */
  isForgotten: boolean;
}

/** A machine, and who watches that it does only what somebody has asked for. */
export class Bench implements Site {
  isOn = true;
  starts = 0;
  cable?: Site['cable'];
  readonly machine: TimedMachine;
  private shown = '';
  changedAt = -Infinity;
  /** What it has begun with last, also if that was only the way round a job. */
  lastBegun = '';
  private framing?: Framing;
  private isByHand = false;
  private handAt = -Infinity;
  wrongSince?: number;

  constructor(
    public address: string,
    readonly name: string,
    readonly model: 'Marlo' | 'KM410' = 'Marlo',
  ) {
    this.machine = new TimedMachine({ snCode: name, name, model });
    this.machine.hear(line => line.startsWith(COMMAND.status) && this.watch());
  }

  get isPrinter(): boolean {
    return this.model === 'KM410';
  }
  get instanceId(): string {
    return `${this.model}:${this.name}${this.isPrinter ? '' : ':10'}`;
  }
  get state(): { status: string; taskId: string } {
    return this.machine.work.status;
  }

  take(name: string, path: string): void {
    const lines = story.random.pick([5, 20, 60]);
    const file = { name, size: 1, md5: `/data/${path}`, path: '/none', lines };
    this.machine.keep({ end: () => file } as unknown as FileWriter);
  }

  /** Its board starts anew whenever somebody opens the port. */
  plug(): void {
    const onOpen = () => this.byHand(() => this.machine.startAnew());
    this.cable = { path: `/dev/${this.name}`, isPlugged: true, onOpen };
  }
  /** Only one computer is near enough for the cable. */
  wayFor(computer: Computer, choice: number): { connectIdentity: string; type: CONNECT_TYPE } {
    return this.cable?.isPlugged && computer.isNear && choice < 0.7
      ? { connectIdentity: this.cable.path, type: CONNECT_TYPE.SERIAL }
      : { connectIdentity: this.address, type: CONNECT_TYPE.WIFI };
  }

  /** Its own button, its switch or its lid. */
  byHand(act: () => void): void {
    this.isByHand = true;
    this.handAt = world.time.now;
    act();
    this.isByHand = false;
  }

  private watch(): void {
    const { status, taskId } = this.state;
    const job = story.jobs.get(taskId);
    if (status === 'FINISH_PROCESS' && job) job.hasFinished = true;
    this.watchQueue();
    const now = `${status} ${taskId}`;
    if (now === this.shown) return;
    this.shown = now;
    this.changedAt = world.time.now;
    if (status === 'START_PROCESS' || status === 'FRAME_WORKING') this.lastBegun = taskId;
    tell(`${this.name}: ${now}${this.isByHand ? ' (by hand)' : ''}`);
    if (this.isByHand) return;
    if (status === 'START_PROCESS') this.judgeStart(taskId, job);
    else if (status === 'PAUSE_PROCESS' || status === 'CANCEL_PROCESS') {
      const judge = () =>
        job && this.isUnwantedBrake(job) && blame(`${taskId} is at ${status}, though nobody wanted that`);
      if (status === 'CANCEL_PROCESS') judge();
      // One that is taken back right behind it does no harm.
      else if (job && this.isUnwantedBrake(job)) this.soon(judge);
    } else if (status === 'FRAME_WORKING') {
      const pages = new Set([...story.pages].filter(page => page.wantsFrame === this));
      const [page] = pages;
      this.framing = page && { pages, by: page.computer, isOver: false, isForgotten: false };
      if (!page) this.soon(() => blame(`${this.name} frames, though nobody wants it any more`));
    }
  }

  private judgeStart(taskId: string, job?: Job): void {
    if (!job) return blame(`${this.name} begins with ${taskId}, which nobody has sent`);
    job.hasBegun = true;
    // A printer begins with the next one by itself. What was on its way when an application crashed arrives all the same.
    if (this.isPrinter || job.by.hasCrashed) return;
    if (job.wish === 'burn' && job.wishedBy && job.wishedBy.wokeAt > job.wishedAt)
      return blame(`${taskId} begins to burn, though ${job.wishedBy.name} has slept since somebody pressed`);
    const late = world.time.now - Math.max(job.wishedAt, job.sentAt);
    if (job.wish !== 'burn')
      this.soon(() => job.wish !== 'burn' && blame(`${taskId} burns, though somebody wanted ${job.wish}`));
    else if (!job.isSending && late > LATE) blame(`${taskId} begins to burn ${late / 1000} s after the last press`);
  }

  /** Orders may cross, and whoever is asked whether a job shall end holds it. */
  private isUnwantedBrake({ id, wish: wanted, wishedAt, brakedAt, isLetGo }: Job): boolean {
    const isAsked = [...story.pages].some(page => page.isAsked && page.job?.id === id);
    const isCrossed = wishedAt - brakedAt < CROSSING || world.time.now - this.handAt < BY_HAND;
    return wanted === 'burn' && !isCrossed && !isAsked && !isLetGo;
  }

  private watchQueue(): void {
    for (const { taskId, status, ended } of this.machine.prints?.list ?? []) {
      const job = story.jobs.get(taskId);
      if (!ended || !job || job.isWithdrawn || status !== 'CANCEL_PROCESS' || this.isByHand) continue;
      job.isWithdrawn = true;
      if (this.isUnwantedBrake(job)) blame(`${taskId} is withdrawn, though nobody wanted that`);
    }
  }

  private soon(judge: () => unknown): void {
    const { shown } = this;
    let isSame = true;
    const stop = this.machine.hear(() => (isSame &&= `${this.state.status} ${this.state.taskId}` === shown));
    world.time.at(world.time.world, SOON, () => {
      stop();
      if (isSame) judge();
    });
  }

  // ---- framing

  /** A page has left the machine. */
  leave(page: Page): void {
    page.wantsFrame = undefined;
    if (this.framing?.pages.delete(page) && this.framing.pages.size === 0) this.endFraming(page.computer);
  }
  endFraming(by: Computer): void {
    if (this.framing) Object.assign(this.framing, { isOver: true, by });
  }
  /** Its application has ended, and may not even have heard that it frames. */
  forget(computer: Computer): void {
    const isNoted = computer.atWork.has(this.address) || (this.cable && computer.atWork.has(this.cable.path));
    if (this.framing?.by === computer && !isNoted) this.framing.isForgotten = true;
  }

  // ---- obedience

  /** Who has told it to stop what it does, if anybody has who could still see to it. */
  get disobeyed(): Computer | undefined {
    const { status, taskId } = this.state;
    const open = (this.machine.prints?.list ?? []).filter(({ ended }) => !ended);
    const withdrawn = open.map(print => story.jobs.get(print.taskId)).find(job => job?.wish === 'cancel');
    if (withdrawn) return this.whoKnows(withdrawn);
    if (status === 'FRAME_WORKING') {
      const { by, isOver, isForgotten } = this.framing ?? {};
      return isOver && !isForgotten && !by?.leftAlone.has(this) ? by : undefined;
    }
    const job = story.jobs.get(taskId);
    const isWrong =
      status === 'START_PROCESS' ? job?.wish !== 'burn' : status === 'PAUSE_PROCESS' && job?.wish === 'cancel';
    return job && isWrong ? this.whoKnows(job) : undefined;
  }
  private whoKnows({ wishedBy, wishedAt, isLetGo }: Job): Computer | undefined {
    const hasForgotten = isLetGo || !wishedBy || wishedBy.startedAt > wishedAt;
    return hasForgotten || wishedBy.leftAlone.has(this) ? undefined : wishedBy;
  }
}
