// @vitest-environment happy-dom
import { host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { watch } from 'vue';
import { startOnline } from '@/cloud/testing/online';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { openEditor } from '@/project/testing/open-editor';
import { delay } from '@/platform/async';
import { useMessageStore } from '@/platform/message-store';
import { projectSource, type Account } from '@/recovery/project-source';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { submitGenerate } from './ai-service';
import { commitTask } from './commit-task';
import { createAiFilterTask, useAiFilterQueue } from './filters/filter-tasks';
import { simulateProgress, type ImageTaskQueue, type TaskOutcome } from './pictures/image-task-queue';
import { settleTask } from './pictures/kept-tasks';
import { downloadPicture } from './pictures/result-picture';
import { useEnhanceTaskQueue } from './pictures/sharpen';

const TASK = '/ai/v3/mindloom/task';
let online: Awaited<ReturnType<typeof startOnline>>;
let picture = '';

beforeAll(async () => {
  online = await startOnline();
  const bytes = await sharp({ create: { width: 20, height: 10, channels: 3, background: '#345' } })
    .png()
    .toBuffer();
  picture = `data:image/png;base64,${bytes.toString('base64')}`;
});
afterAll(() => online.stop());
// Kept tasks live in `localStorage`, so it is emptied before the editor opens. Credits and
// recorded requests aren't set back, which is why the tests compare them with a value taken at
// their start.
beforeEach(async () => {
  localStorage.clear();
  await openEditor();
  online.signIn();
  online.ai.outcome = 'done';
  online.simulator.faults.clear();
});

/** Of one picture. */
const COST = 6;
/**
 * Requests add up over the whole run, so this number means something only against an earlier one.
 */
const commits = () => online.simulator.requests.filter(({ path }) => path === `${TASK}/commit`).length;
const credits = () => online.ai.creditsOf(online.ann.uid);
const sharpen = (queue: ImageTaskQueue, taskName: string) =>
  queue.addTask({ originDisplayId: 'e1', taskName, thumbnail: picture });
/** At once, before the service has got on with the task. */
const begins = ({ queue }: ImageTaskQueue) =>
  new Promise<void>(resolve => watch(queue, () => resolve(), { once: true, flush: 'sync' }));

// Four answers about the state get lost, and the queue has to go on asking. The picture that comes
// is twice as wide and high, 40 by 20 from 20 by 10, so it can't be the one that was sent.
it('follows a task to its picture, over answers that are lost', async () => {
  const queue = useEnhanceTaskQueue(5, 5);
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/status', times: 4 });
  const { imageUrl } = await sharpen(queue, 'photo');
  const made = await sharp(await (await fetch(imageUrl!)).arrayBuffer()).metadata();
  expect([made.width, made.height]).toEqual([40, 20]);
  expect(queue.queue).toHaveLength(0);
});

// With a minute between two looks, the first task surely still holds the only place when the
// second one is pressed. The refusal must come before a commit, as that would be paid.
it('takes no more tasks than there are places, without asking', async () => {
  const queue = useEnhanceTaskQueue(1, 60_000);
  void sharpen(queue, 'one');
  await begins(queue);
  const before = commits();
  const refusal = { textKey: 'editor.v1_0.enhance_maxnum_images', textArgs: { maxnum: '1' } };
  await expect(sharpen(queue, 'two')).rejects.toMatchObject(refusal);
  expect(commits()).toBe(before);
  // Frees the place and ends the promise that was left pending above.
  await queue.cancelTask(queue.queue[0].taskId);
});

it('calls a task off for its credits; one that can’t be called off brings its picture', async () => {
  const before = credits();
  // At 40 ms between looks the task is still under way when it is called off, yet the second one
  // below gets its picture soon.
  const queue = useEnhanceTaskQueue(5, 40);
  const outcome = sharpen(queue, 'one');
  await begins(queue);
  expect(credits()).toBe(before - COST);
  // An id that the queue doesn't have is passed over without an error, and the running task stays.
  // The random test relies on this when it tries each id on both queues.
  await queue.cancelTask('unknown');
  await queue.cancelTask(queue.queue[0].taskId);
  // Calling off is an outcome and no failure: the promise resolves, with a message and without an
  // `imageUrl`.
  expect(await outcome).toEqual({ message: 'editor.v1_0.enhance_task_canceled' });
  expect(credits()).toBe(before);

  const other = sharpen(queue, 'two');
  await begins(queue);
  // The service refuses just this one time. `cancelTask` rejects, but the task must stay in the
  // queue and be followed further, as it is still paid for.
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/cancel', times: 1 });
  await expect(queue.cancelTask(queue.queue[0].taskId)).rejects.toThrow('editor.v1_0.failed_cancel_enhance');
  expect((await other).imageUrl).toContain('http');
});

it('says that a task failed, or was never begun', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  const failure = 'editor.v1_0.aiFilter.generationFailed';
  // Here the service takes the task and then reports an error, which gives the credits back.
  // Further down the commit itself fails, so nothing is paid at all. The user is told the same in
  // both cases, and neither may leave a task in the queue.
  online.ai.outcome = 'error';
  await expect(sharpen(queue, 'one')).rejects.toThrow(failure);
  expect(credits()).toBe(before);
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  await expect(sharpen(queue, 'one')).rejects.toThrow(failure);
  expect(credits()).toBe(before);
  expect(queue.queue).toHaveLength(0);
});

it('finds the task of an answer that was lost, and takes no earlier one for it', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  const { imageUrl: first } = await sharpen(queue, 'same');
  // In both cases the service has taken the task, but its id doesn't reach the page, so it must be
  // found in the list. The task of `first` was sent with the same name and picture and stands in
  // that list too; taking it would bring the old address again.
  for (const name of ['lost', 'damaged'] as const) {
    online.simulator.faults.add({ family: 'ai', name, path: '/commit', times: 1 });
    expect((await sharpen(queue, 'same')).imageUrl).not.toBe(first);
  }
  // Three presses, three payments: 18 credits. A commit that was simply sent again after a lost
  // answer would make it more.
  expect(credits()).toBe(before - 3 * COST);
  // Somebody else's tasks, and those of another computer, are none of this page's.
  const old = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 60_000);
  // This task is sent past `commitTask`, so its id isn't among those taken by this page. Only its
  // age keeps it out: it was made a minute back, while `findTask` goes back no further than the
  // press and one second.
  const body = { scene: 'Upscaler', samples: 1, upscale_image: picture };
  await fetch(`${online.simulator.address}${TASK}/commit`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', utoken: online.ann.token },
    body: JSON.stringify(body),
  });
  // The clock must be right again before the next press, since `commitTask` measures the age of
  // the press with it.
  old.mockRestore();
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  await expect(sharpen(queue, 'same')).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
});

it('gives back what pictures cost that a closing tab would lose', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 60_000);
  const one = sharpen(queue, 'one');
  await begins(queue);
  // Nothing waits for this one to begin, so `cancelAll` also meets a task that may still be on its
  // way to the service.
  const other = sharpen(queue, 'two');
  // The first answer to a cancel gets lost, and still both tasks must end as called off and both
  // payments come back.
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/cancel', times: 1 });
  await queue.cancelAll();
  expect((await Promise.all([one, other])).map(({ message }) => message)).toEqual(
    Array(2).fill('editor.v1_0.enhance_task_canceled'),
  );
  expect(credits()).toBe(before);
  // Nothing may stay in storage either, or the next page would go on with tasks that are called
  // off.
  expect(kept()).toEqual([]);
});

it('fetches a paid picture again that couldn’t be had, unless it is gone', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  // Does what a user of the queue does with an outcome: the download runs inside `deliver`, which
  // so learns whether the picture arrived. `name` is added to the address to ask for a picture
  // that isn't there.
  const bring = async (outcome: TaskOutcome, name = '') => {
    if (outcome.imageUrl)
      await queue.deliver(outcome.task, async () => void (await downloadPicture(outcome.imageUrl + name)));
  };
  const first = await sharpen(queue, 'one');
  // Without `times` the fault stays until it is cleared, so trying the download again doesn't
  // help.
  online.simulator.faults.add({ family: 'storage', name: 'failing' });
  await expect(bring(first)).rejects.toThrow();
  online.simulator.faults.clear();
  // The waiting picture belongs to the account that paid: somebody else who selects the same
  // bitmap must not be offered it.
  online.signIn(online.ben);
  expect(queue.findWaiting('e1')).toBeUndefined();
  online.signIn();
  // Leads to the same address as before, with no new commit; the credits below show one payment
  // for both tries.
  const again = await queue.fetchAgain(queue.findWaiting('e1')!);
  expect(again.imageUrl).toBe(first.imageUrl);
  await bring(again);
  expect(queue.findWaiting('e1')).toBeUndefined();
  expect(credits()).toBe(before - COST);

  // A picture that is gone can't be had by waiting. The failure is still passed on, but the task
  // is let go, neither waiting nor kept, so that it isn't offered again and again.
  await expect(bring(again, '-gone')).rejects.toThrow();
  expect([queue.findWaiting('e1'), kept()]).toEqual([undefined, []]);
});

it('fetches a paid picture at the next press whose service was away for long', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  // Four lost answers were bridged in the first test; ten failing ones are enough for the queue to
  // give up. The press then fails, but the paid task has to stay findable for its bitmap.
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/status', times: 10 });
  await expect(sharpen(queue, 'one')).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
  const again = await queue.fetchAgain(queue.findWaiting('e1')!);
  expect(again.imageUrl).toContain('http');
  expect(credits()).toBe(before - COST);
});

it('knows whether its bitmap still has the picture that was sent', async () => {
  const queue = useEnhanceTaskQueue(5, 5);
  const { canvas } = useEditorStore();
  canvas!.importDisplayJSON([{ id: 'e1', type: 'BITMAP', base64: picture, originWidth: 20, originHeight: 10 }]);
  const outcome = await sharpen(queue, 'one');
  // Asked anew at each call. The first `true` shows that there is an address, so the later `false`
  // can only come from `isStillWanted`.
  const isWanted = () => outcome.imageUrl !== undefined && queue.isStillWanted(outcome.task);
  expect(isWanted()).toBe(true);
  // The old data is still the beginning of the new, so comparing only the start would miss the
  // change.
  canvas!.updateDisplayObjectsAttributes({ base64: `${picture}AAAA` }, { displayObjectsQuery: ['e1'] });
  expect(isWanted()).toBe(false);
});

describe('a filter of a picture on the canvas', () => {
  /** Resolves with what the user is told in the end. */
  async function restyle(meanwhile = () => {}) {
    const editor = useEditorStore();
    editor.aiFilterQueue = useAiFilterQueue(5, 5);
    const { uid, token: ut } = online.ann;
    // Answers just the question for the user; any other event gets `false`.
    host.answer = event => event === 'GetUserInfo' && { ut, userInfo: { uid } };
    const record = { id: 'e1', type: 'BITMAP', base64: picture, originWidth: 20, originHeight: 10 };
    // The bitmap has to keep the id `e1`, by which the filter task and the change made meanwhile
    // find it.
    editor.canvas!.importDisplayJSON([record], { createNewID: false });
    // Isn't awaited yet, so that `meanwhile` runs after the picture was taken from the canvas but
    // before the result is there.
    const filtering = createAiFilterTask('e1', 'ink');
    meanwhile();
    await filtering;
    host.answer = () => undefined;
    return Object.values(useMessageStore().list);
  }

  it('is offered when that was changed while it was sent', async () => {
    const change = () =>
      useEditorStore().canvas!.updateDisplayObjectsAttributes(
        { base64: `${picture}AAAA` },
        { displayObjectsQuery: ['e1'] },
      );
    // One message and no more: `toMatchObject` also compares the length of a list. The bitmap
    // changed under way, so the result comes as a warning and not as a plain success.
    expect(await restyle(change)).toMatchObject([{ type: 'warning' }]);
  });

  it('leaves it as it is when the service fails, says so and costs nothing', async () => {
    const before = credits();
    online.ai.outcome = 'error';
    expect(await restyle()).toMatchObject([{ type: 'error', contentI18nKey: 'editor.v1_0.aiFilter.generationFailed' }]);
    expect(credits()).toBe(before);
    // The picture on the canvas must still be the very one that was sent.
    expect(useBitmapCloudStore().getDisplayJSON('e1', { texture: true })?.base64).toBe(picture);
  });
});

// ---- another page

/** The page ends, and another one begins with the same project unless told. */
async function beginAnew({ projectId = 'test-project', interval = 5 } = {}) {
  // The canvases are carried over because a project is known by them, even under another id. They
  // must be read before `openEditor` and put back after it.
  const { canvasList } = useEditorStore();
  const editor = await openEditor(projectId);
  editor.canvasList = canvasList;
  online.signIn();
  return useEnhanceTaskQueue(5, interval);
}
/**
 * Each entry of `queue.goOn` has a task and the promise of its outcome; here both become one flat
 * object. It rejects as soon as one outcome does, which the test of a task that was never begun
 * uses.
 */
const goOn = async (queue: ImageTaskQueue, { uid } = online.ann) =>
  Promise.all((await queue.goOn(uid)).map(async ({ task, outcome }) => ({ task, ...(await outcome) })));
/**
 * The names of what is in storage for a later page, whatever the state of those tasks.
 */
const kept = () => Object.keys(localStorage).filter(name => name.startsWith('aiPictureTask'));

it('brings a paid picture to the next page of its project, and only to who has paid', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 60_000);
  void sharpen(queue, 'one');
  await begins(queue);
  // The page that began the task is still following it, so going on there must not bring it a
  // second time.
  expect(await goOn(queue)).toEqual([]);

  const next = await beginAnew();
  // Being asked for another account neither hands the task out nor uses it up: its owner still
  // finds it in the next step.
  expect(await goOn(next, online.ben)).toEqual([]);
  const [found, ...others] = await goOn(next);
  expect(others).toEqual([]);
  expect(found).toMatchObject({ originDisplayId: 'e1', imageUrl: expect.stringContaining('http') });
  expect(credits()).toBe(before - COST);
  // It hasn't reached the drawing yet.
  expect(kept()).toHaveLength(1);
  // Until this call the task stays in storage, so a page that ends between fetching and drawing
  // loses nothing. After it, the next page finds nothing to go on with.
  await settleTask(found.task);
  expect(await goOn(await beginAnew())).toEqual([]);
});

it('knows on the next page, too, whether a bitmap was changed since it was sent', async () => {
  const draw = (base64: string) => {
    const record = { id: 'e1', type: 'BITMAP', base64, originWidth: 20, originHeight: 10 };
    useEditorStore().canvas!.importDisplayJSON([record], { createNewID: false });
  };
  const queue = useEnhanceTaskQueue(5, 60_000);
  draw(picture);
  void sharpen(queue, 'one');
  await begins(queue);
  // The task isn't settled in between, so both rounds find the same one. The changed bitmap comes
  // first and the unchanged one second, which shows that the answer depends on the bitmap and not
  // on how often it was asked.
  for (const [base64, isWanted] of [
    [`${picture}AAAA`, false],
    [picture, true],
  ] as const) {
    const next = await beginAnew();
    // Must come after `beginAnew`, which opens a new editor, and before `goOn`, which needs the
    // bitmap there to compare.
    draw(base64);
    const [{ task }] = await goOn(next);
    expect(next.isStillWanted(task)).toBe(isWanted);
  }
});

it('finds the task again that a page had sent off when it ended, and says so when there is none', async () => {
  const before = credits();
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/commit', times: 1 });
  void sharpen(useEnhanceTaskQueue(5, 60_000), 'one');
  // Credits that are gone are the sign that the service has taken the task, although its answer
  // never reaches the page. Only then may the page end.
  await vi.waitFor(() => expect(credits()).toBe(before - COST));
  const [found] = await goOn(await beginAnew());
  expect(found.imageUrl).toContain('http');
  await settleTask(found.task);

  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  void sharpen(useEnhanceTaskQueue(5, 60_000), 'two');
  // Gives the failing commit time to be sent before the page ends. There is no change of credits
  // to wait for this time.
  await delay(200);
  await expect(goOn(await beginAnew())).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
  // Only the first task was paid. The record of the second one is removed although going on with
  // it failed, so that the message doesn't return on each page.
  expect([credits(), kept()]).toEqual([before - COST, []]);
});

it('knows a project by its canvases when it comes back in another tab, unless the former one is open', async () => {
  const queue = useEnhanceTaskQueue(5, 60_000);
  void sharpen(queue, 'one');
  await begins(queue);
  // Says that the tab with the project `test-project` is still open, so its tasks are its own and
  // the copy with the same canvases gets none. Once the host no longer says so, the next tab may
  // take them over.
  host.answer = event => event === 'GetTabInfo' && { id: 'test-project' };
  expect(await goOn(await beginAnew({ projectId: 'copy' }))).toEqual([]);
  host.answer = () => undefined;
  const [found] = await goOn(await beginAnew({ projectId: 'again' }));
  await settleTask(found.task);
  expect(kept()).toEqual([]);
});

// ---- chance

interface TaskThere {
  id: string;
  scene: string;
  result: { image_url: string }[];
}
const SCENES = ['Upscaler', 'AIFilter', 'Sorvane'];

// The time limit grows with `ROUNDS`: two minutes without it, twenty minutes for 10.
it(
  'pays each picture once, and brings it to who has paid, over lost answers and changes of the user',
  async () => {
    await inRandomRounds({ seed: 1, rounds: 5 }, beginRandomTasks);
  },
  120_000 * Number(process.env.ROUNDS ?? 1),
);

/**
 * Two people press, call off and change places at random while answers fail. At the end, for each
 * of them, what the presses brought must be just what the service lists as new, and the credits
 * must fit that number.
 */
async function beginRandomTasks(random: Random): Promise<void> {
  const people = [online.ann, online.ben];
  // Forty steps can begin at most forty tasks, 240 credits, so nobody runs out and a refusal for
  // that reason can't blur the result.
  for (const { uid } of people) online.ai.giveCredits(1000, uid);
  const listOf = async ({ token }: Account): Promise<TaskThere[]> => {
    const url = `${online.simulator.address}${TASK}/status?scene=${SCENES.join()}&page_size=10000`;
    return ((await (await fetch(url, { headers: { utoken: token } })).json()) as any).data.list;
  };
  online.simulator.faults.clear();
  // Tasks of earlier rounds and tests stay in the service's list, so they are noted here and left
  // out of the comparison at the end.
  const known = new Set((await Promise.all(people.map(listOf))).flat().map(({ id }) => id));
  const credits = people.map(({ uid }) => online.ai.creditsOf(uid));

  const queues = [useEnhanceTaskQueue(5, 5), useAiFilterQueue(5, 5)];
  /** What each press brought: the address of a picture, the id of a task, or nothing. */
  const presses: Promise<{ uid: string; got?: string }>[] = [];
  const press = (begin: (account: Account) => Promise<string | undefined>) => {
    // The account is read at the moment of the press, as somebody else may be signed in by the
    // time the answer comes. The result is booked to this one.
    const { account } = projectSource();
    if (!account.uid) return;
    // A press that is refused, called off or failed counts as having brought nothing. That is
    // right only if the service lists no task for it either.
    const got = begin(account).catch(() => undefined);
    presses.push(got.then(value => ({ uid: account.uid, got: value })));
  };
  const steps: Record<string, () => unknown> = {
    sharpen: () => press(async () => (await sharpen(queues[0], 'one')).imageUrl),
    restyle: () =>
      press(async () => {
        const task = { originDisplayId: 'e1', taskName: 'one', thumbnail: picture, aiFilterName: 'ink' };
        return (await queues[1].addTask(task)).imageUrl;
      }),
    generate: () =>
      press(async account => {
        const body = { scene: 'Sorvane', samples: 1, width: 8, height: 8, text_prompts: [{ text: 'fox' }] };
        const send = async () => (await submitGenerate(body, account.token)).data;
        // No queue follows this task to its picture, so its id stands for it, and the comparison
        // below uses the id for this scene too.
        return (await commitTask(body, account, send, 5)).task_id;
      }),
    // Nobody waits for the cancels, so they overlap with looks, commits and changes of the user.
    cancel: () => void random.pick(queues).queue.forEach(task => void cancelQuietly(task)),
    somebodyElse: () => online.signIn(random.pick([...people, { uid: '', token: '' }])),
    wait: () => delay(random.below(40)),
  };
  const cancelQuietly = ({ taskId }: { taskId: string }) =>
    Promise.all(queues.map(queue => queue.cancelTask(taskId).catch(() => undefined)));
  const { faults } = online.simulator;
  // These have no `times` and go on until cleared. Differing distances make them fall on other
  // requests in each round, also two in a row.
  faults.add({ family: 'ai', name: 'lost', every: 3 + random.below(6) });
  faults.add({ family: 'ai', name: 'failing', every: 5 + random.below(6) });
  faults.add({ family: 'ai', name: 'damaged', path: '/commit', every: 4 + random.below(6) });
  faults.add({ family: 'ai', name: 'slow', every: 7, delay: 20 });

  // `wait` is in the choice twice, two chances of seven, and is the only step that takes time; the
  // presses go on in the background.
  for (let step = 0; step < 40; step++) await steps[random.pick([...Object.keys(steps), 'wait'])]();
  // Some rounds so end with a service that works again, others have to finish while it still
  // fails.
  if (random.chance()) faults.clear();
  // Everybody comes back for what is theirs.
  const timer = setInterval(() => online.signIn(random.pick(people)), 60);
  // The search for a lost task stands still while its owner is signed out, so the timer lets both
  // return by turns until all presses have ended. It is stopped even when one throws, or it would
  // change the user in later tests.
  const brought = await Promise.all(presses).finally(() => clearInterval(timer));
  // The lists below are fetched directly, without trying again, so no fault may hit them.
  faults.clear();

  for (const [i, account] of people.entries()) {
    const made = (await listOf(account)).filter(({ id }) => !known.has(id));
    const there = made.map(({ id, scene, result }) => (scene === 'Sorvane' ? id : result[0]?.image_url));
    const got = brought.flatMap(one => (one.uid === account.uid && one.got ? one.got : []));
    // Sorted, as the order of arrival is left to chance. Repeats are kept: a picture brought
    // twice, or paid and never brought, makes the lists differ.
    expect(got.sort()).toEqual(there.sort());
    // Four new tasks must have cost 24 credits. Tasks that were called off or failed are in
    // neither number.
    expect(credits[i] - online.ai.creditsOf(account.uid)).toBe(COST * made.length);
  }
}

it('lets the progress climb for nine reports, and then wait', () => {
  // Both ends of the random range are tried besides a usual course, so the bounds below hold for
  // the smallest and the largest steps.
  for (const random of [() => 0, () => 0.999, Math.random]) {
    const next = simulateProgress(random);
    const shown = Array.from({ length: 12 }, next);
    expect(shown.slice(0, 9)).toEqual([...shown.slice(0, 9)].sort((one, other) => one - other));
    expect(shown[0]).toBeLessThan(40);
    // Index 8 is the ninth report: from there to the twelfth the value is the same. It stays at 98
    // or below, so that progress alone never looks finished.
    expect(new Set(shown.slice(8)).size).toBe(1);
    expect(shown.at(-1)).toBeLessThanOrEqual(98);
  }
});
