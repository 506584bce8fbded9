/*
 * Runs the picture tasks and the credits that pay for them. `commit` checks the words and the
 * number of running tasks, takes the credits and queues a task; no timer moves it on, but the
 * status requests do, through `follow`, until `finish` makes the pictures and stores them.
 * Cancelling and failing give the credits back. Tasks and balances live in memory and are written
 * out together after changes.
 */
import { randomUUID } from 'node:crypto';
import { omit } from 'lodash-es';
import { drawWords, findSubject, makeRelief, sharpen, sketch, STYLES } from './ai-pictures';
import { AiResources, COST } from './ai-resources';
import type { Accounts } from './account';
import type { DataFolder } from './data-folder';
import { htmlPage } from './html';
import { ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

/**
 * The order matters: below `DONE` a task is still open, and from `DONE` on it has ended, whether
 * well or not.
 */
const Status = { WAITING: 1, WORKING: 2, DONE: 3, FAILED: 4, CUT_OUT: 6 } as const;
/**
 * Codes with which requests are refused.
 */
const [REFUSED_WORDS, TOO_MANY, NO_CREDITS, TOO_OLD, IN_USE] = [10003, 80110, 80112, 80114, 80115];
const CUTOUT = 'AICutout';

/** So many of a user's tasks are worked on. One that nobody has asked after for a minute counts no more. */
const MOST_TASKS = 5;
const FORGOTTEN = 60_000;
/**
 * Balance of a user who has no entry yet.
 */
const FIRST_CREDITS = 300;
const LONGEST_DISLIKE = 24 * 3600;

/**
 * `list` sends tasks out after omitting `uid`, `paid`, `asked` and `fails`; a new internal field
 * must be added there as well.
 */
interface Task {
  id: string;
  uid: string;
  scene: string;
  status: number;
  created_at: number;
  estimated_duration: number;
  failed_code: number;
  dislike_status: boolean;
  generated_param: Record<string, any>;
  result: { image_url: string; image_id: string; image_name: string; downloaded?: number }[];
  /** Credits that it has taken. */
  paid: number;
  /** Times that its state was asked for, which is how it gets on. */
  asked: number;
  /**
   * Settled when the task is created, so changing `outcome` later does not affect it.
   */
  fails: boolean;
}

/** Makes, restyles, sharpens and cuts out pictures, for credits. A task waits, is worked on, and ends. */
export class AiTasks {
  /** How the next tasks end. */
  outcome: 'done' | 'error' | 'too many' = 'done';
  /** A task is done when its state was asked for so often. */
  looks = 3;
  /**
   * Ids of cancelled tasks, kept here because the tasks themselves are removed.
   */
  readonly canceled: string[] = [];
  readonly applied: string[] = [];
  /**
   * The latest cut-out mask by task id; a later one replaces it.
   */
  readonly masks = new Map<string, { maskUrl: string; isEdited: boolean }>();
  /**
   * Newest first, which `commit` keeps up by adding at the front and `list` relies on for its
   * pages.
   */
  readonly #tasks: Task[];
  /**
   * Has entries just for users whose balance has changed; `creditsOf` supplies the rest.
   */
  readonly #credits: Map<string, number>;

  constructor(
    private readonly simulator: ServiceSimulator,
    private readonly data: DataFolder,
    private readonly accounts: Accounts,
  ) {
    this.#tasks = data.read<Task[]>('ai-tasks', []);
    this.#credits = new Map(data.read<[string, number][]>('ai-credits', []));
    const path = '/ai/v3/mindloom/task';
    simulator
      .family('ai', '/ai/', '/efficacy/v1/data/type/', '/resource/vivra/')
      .on('GET', '/ai/v1/credit/getBalance', request => ({ quota: this.creditsOf(accounts.userOf(request).uid) }))
      .on('GET', '/credits/purchase', () => htmlPage(SHOP))
      .on('POST', '/credits/purchase', () => this.giveCredits(100))
      .on('POST', `${path}/commit`, request => this.commit(request))
      .on('GET', `${path}/status`, request => this.list(request))
      .on('POST', `${path}/status`, request => {
        const { uid } = accounts.userOf(request);
        // Ids that are unknown or belong to another user are left out without an error.
        const asked = this.#tasks.filter(task => task.uid === uid && request.body.task_ids.includes(task.id));
        return Promise.all(asked.map(task => this.follow(task)));
      })
      .on('POST', `${path}/cancel`, request => this.cancel(this.taskOf(request)))
      .on('POST', `${path}/apply`, request => this.apply(this.taskOf(request)))
      .on('PUT', `${path}/cutout`, ({ body }) => {
        this.masks.set(body.task_id, { maskUrl: body.mask_url, isEdited: body.is_edit === 1 });
      })
      .on('PUT', `${path}/:id/results/0`, (request, { id }) => this.judge(this.taskOf(request, id), request.body))
      .on('DELETE', '/ai/v2/mindloom/task/:id', (request, { id }) => {
        // `taskOf` throws when there is no such task, so `indexOf` cannot give -1 here, which
        // would remove the last task.
        this.#tasks.splice(this.#tasks.indexOf(this.taskOf(request, id)), 1);
        this.save();
      });
    // Called for the routes that its constructor registers. Their paths lie under the prefixes
    // given to the family above.
    new AiResources(simulator);
  }

  // ---- credits

  creditsOf(uid: string): number {
    return this.#credits.get(uid) ?? FIRST_CREDITS;
  }

  /** To one user, or to all who have used some. */
  giveCredits(count: number, uid?: string): void {
    // Setting keys that exist adds none, so changing the map while walking over it is fine.
    for (const one of uid ? [uid] : this.#credits.keys()) this.#credits.set(one, this.creditsOf(one) + count);
    this.save();
  }

  private pay(task: Task, credits: number): void {
    // Checked before anything changes, so a refusal leaves both the task and the balance as they
    // were.
    if (this.creditsOf(task.uid) < credits) throw new ServiceFailure(NO_CREDITS, 'not enough credits');
    task.paid += credits;
    // Taking is giving a negative count, which also saves.
    this.giveCredits(-credits, task.uid);
  }

  /**
   * Lowers `paid` along with the payment, so a second full refund gives 0.
   */
  private refund(task: Task, credits = task.paid): void {
    task.paid -= credits;
    this.giveCredits(credits, task.uid);
  }

  // ---- tasks

  private taskOf(request: SimulatedRequest, id: unknown = request.body.task_id): Task {
    const { uid } = this.accounts.userOf(request);
    // A task of another user is answered like one that does not exist.
    const task = this.#tasks.find(one => one.id === id && one.uid === uid);
    if (!task) throw new ServiceFailure(404, 'no such task');
    return task;
  }

  private commit(request: SimulatedRequest) {
    const { uid } = this.accounts.userOf(request);
    const param = request.body as Record<string, any>;
    const words = ((param.text_prompts ?? []) as { text: string }[]).map(({ text }) => text).join(' ');
    // Stands before the payment, so refused words cost nothing. It matches whole words, in any
    // case.
    if (/\bforbidden\b/i.test(words)) throw new ServiceFailure(REFUSED_WORDS, 'the words are not allowed');
    const now = Date.now();
    // `created_at` is in seconds, hence the factor. The age counts from the creation of the task.
    const isRunning = (one: Task) => one.status < Status.DONE && now - one.created_at * 1000 < FORGOTTEN;
    const running = this.#tasks.filter(one => one.uid === uid && isRunning(one));
    if (this.outcome === 'too many' || running.length >= MOST_TASKS)
      throw new ServiceFailure(TOO_MANY, 'too many tasks');
    const task: Task = {
      id: randomUUID(),
      uid,
      scene: param.scene,
      status: Status.WAITING,
      created_at: Math.floor(now / 1000),
      estimated_duration: 6,
      failed_code: 0,
      dislike_status: true,
      generated_param: param,
      result: [],
      paid: 0,
      asked: 0,
      fails: this.outcome === 'error' || /\bfail\b/i.test(words),
    };
    // Paid before the task joins the list, so that a user without enough credits leaves no task
    // behind. Four samples cost 24. A cut-out is free here and is charged in `apply`.
    if (param.scene !== CUTOUT) this.pay(task, COST * (Number(param.samples) || 1));
    this.#tasks.unshift(task);
    // The save within `pay` came too early to include the new task.
    this.save();
    return { task_id: task.id, estimated_duration: task.estimated_duration };
  }

  /**
   * With `looks` at 3, the first request leaves the task waiting with 3 seconds to go, the second
   * shows it working with 0, and the third makes the pictures and replies when they are ready. A
   * task that has ended is just reported.
   */
  private async follow(task: Task) {
    if (task.status < Status.DONE) {
      task.asked++;
      task.estimated_duration = Math.max(0, 6 - 3 * task.asked);
      if (task.asked < this.looks) task.status = Math.min(task.asked, Status.WORKING);
      else await this.finish(task);
      this.save();
    }
    const { id, status, estimated_duration, failed_code, result } = task;
    return { id, status, estimated_duration, failed_code, result };
  }

  private async finish(task: Task): Promise<void> {
    try {
      if (task.fails) throw new Error('asked to fail');
      const pictures = await this.makePictures(task);
      // While the pictures were being made, the task may have been cancelled or finished by
      // another status request. Going on would revive it or store its results twice.
      if (task.status >= Status.DONE) return;
      task.result = pictures.map((picture, i) => {
        const name = `/oss/ai/${task.id}/${i}.png`;
        this.data.writeObject(name, picture, 'image/png');
        return { image_url: this.simulator.address + name, image_id: `${task.id}-${i}`, image_name: `${i}.png` };
      });
      task.status = task.scene === CUTOUT ? Status.CUT_OUT : Status.DONE;
    } catch (error) {
      // The same holds for an error: a task that has ended must not become a failed one.
      if (task.status >= Status.DONE) return;
      // Failures that were asked for are not worth a message.
      if (!task.fails) console.error('=> AI task', task.scene, error);
      Object.assign(task, { status: Status.FAILED, failed_code: 1 });
      // Gives back what was paid, which is 0 for a cut-out that was not applied.
      this.refund(task);
    }
  }

  private async makePictures({ scene, generated_param: param }: Task): Promise<Uint8Array[]> {
    const load = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer());
    // A missing, zero or unreadable number counts as one, as it does for the price in `commit`.
    const count = Number(param.samples) || 1;
    const all = <Result>(make: (i: number) => Promise<Result>) =>
      Promise.all(Array.from({ length: count }, (_, i) => make(i)));
    // The scene decides first. Cut-outs, sharpening and filters give one picture, whatever the
    // number of samples.
    if (scene === CUTOUT) return [await findSubject(await load(param.cutout_url))];
    if (scene === 'Upscaler') return [await sharpen(await load(param.upscale_image))];
    if (scene === 'AIFilter') {
      const restyle = STYLES[param.style];
      if (!restyle) throw new Error(`There is no style ${param.style}.`);
      return [await restyle(await load(param.face_image_path))];
    }
    if (scene === 'Relief') {
      const picture = await load(param.relief_image_path);
      return all(() => makeRelief(picture, Boolean(param.invert)));
    }
    if (param.face_image_path) {
      const picture = await load(param.face_image_path);
      // An unknown sketch type falls back to lines. The picture is drawn once and handed out for
      // each sample, since repeating it would change nothing.
      const drawn = await (STYLES[param.sketch_type] ?? sketch)(picture);
      return all(async () => drawn);
    }
    const words = (param.text_prompts as { text: string }[]).map(({ text }) => text).join(' · ');
    const { width, height } = param as { width: number; height: number };
    // Zero or no seed means a random one.
    const seed = Number(param.seed) || Math.floor(Math.random() * 2 ** 32);
    // Samples differ by their seeds: seed 7 with four samples uses 7 to 10, so a single one can be
    // made again.
    return all(i => drawWords({ words, seed: seed + i, width, height, isBlack: scene === 'VectorArt' }));
  }

  private list(request: SimulatedRequest) {
    const { uid } = this.accounts.userOf(request);
    const { query } = request;
    const scenes = (query.get('scene') ?? '').split(',');
    const found = this.#tasks.filter(task => task.uid === uid && scenes.includes(task.scene));
    const size = Number(query.get('page_size')) || 10;
    // Pages count from 1: page 2 with size 10 starts at index 10.
    const start = (Number(query.get('page_number') || 1) - 1) * size;
    const list = found.slice(start, start + size).map(task => omit(task, 'uid', 'paid', 'asked', 'fails'));
    // The total covers the found tasks of all pages, not just this one.
    return { totalCount: found.length, list };
  }

  private cancel(task: Task): void {
    // What has ended keeps its credits and its place in the list.
    if (task.status >= Status.DONE) return;
    this.canceled.push(task.id);
    // What is being made of it comes to nothing.
    task.status = Status.FAILED;
    this.refund(task);
    // Removed, so later status requests no longer report it; the status set above tells a `finish`
    // still under way to stop.
    this.#tasks.splice(this.#tasks.indexOf(task), 1);
    this.save();
  }

  /** A cut-out costs credits only once it is kept. */
  private apply(task: Task): void {
    // `paid` shows whether credits were taken, so applying a paid task again is free.
    if (!task.paid) this.pay(task, COST);
    this.applied.push(task.id);
  }

  /** A result was taken over, or is given back for its credits. */
  private judge(task: Task, { image_url, is_dislike, downloaded }: Record<string, unknown>): void {
    const result = task.result.find(one => one.image_url === image_url);
    if (!result) throw new ServiceFailure(404, 'no such result');
    // Marked before the dislike is looked at, so a request that carries both is refused.
    if (downloaded) result.downloaded = 1;
    if (is_dislike) {
      if (result.downloaded) throw new ServiceFailure(IN_USE, 'the picture is in use');
      // Both sides are in seconds; the limit is 86400.
      if (Date.now() / 1000 - task.created_at > LONGEST_DISLIKE) throw new ServiceFailure(TOO_OLD, 'too old');
      task.result.splice(task.result.indexOf(result), 1);
      // Returns the price of one picture, but not more than is left: a task paid with 24 keeps 18
      // after the first.
      this.refund(task, Math.min(COST, task.paid));
      // A task without results has nothing more to show and goes too.
      if (!task.result.length) this.#tasks.splice(this.#tasks.indexOf(task), 1);
    }
    this.save();
  }

  /**
   * Writes both lists whole. The balances become pairs, as the constructor expects them.
   */
  private save(): void {
    this.data.write('ai-tasks', this.#tasks);
    this.data.write('ai-credits', [...this.#credits]);
  }
}

/**
 * The arrow function in the handler keeps `this` as the button, which is replaced once the request
 * has been answered.
 */
const SHOP = `<!doctype html><meta charset="utf-8"><title>Credits</title>
<body style="font: 16px/1.5 system-ui; padding: 40px"><h1>Credits</h1><p>Stand-in for the shop: nothing is paid.</p>
<button onclick="fetch('/credits/purchase', { method: 'POST' }).then(() => this.replaceWith('You have 100 more credits.'))">Get 100 credits</button>`;
