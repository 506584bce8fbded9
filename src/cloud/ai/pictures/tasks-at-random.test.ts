// @vitest-environment happy-dom
import { COST, TASK, online, picture, sharpen } from '../../testing/paid-pictures';
import { expect, it } from 'vitest';
import { delay } from '@/platform/async';
import { projectSource, type Account } from '@/recovery/project-source';
import { inRandomRounds, type Random } from '../../../../tests/helpers/random';
import { submitGenerate } from '../ai-service';
import { commitTask } from '../commit-task';
import { useAiFilterQueue } from '../filters/filter-tasks';
import { useEnhanceTaskQueue } from './sharpen';

/**
 * The part of a task, as the simulator lists it, that the final comparison needs.
 */
interface TaskThere {
  id: string;
  scene: string;
  result: { image_url: string }[];
}
const SCENES = ['Upscaler', 'AIFilter', 'Sorvane'];

// The time limit grows with the ROUNDS variable: without it 120 seconds, with ROUNDS=3 six
// minutes.
it(
  'pays each picture once, and brings it to who has paid, over lost answers and changes of the user',
  async () => {
    await inRandomRounds({ seed: 1, rounds: 5 }, beginRandomTasks);
  },
  120_000 * Number(process.env.ROUNDS ?? 1),
);

/**
 * Asks the simulator directly, with the token of the given account, so it works whoever is signed
 * in. The large page size is there to get all tasks in one answer.
 */
async function listOf({ token }: Account): Promise<TaskThere[]> {
  const url = `${online.simulator.address}${TASK}/status?scene=${SCENES.join()}&page_size=10000`;
  return ((await (await fetch(url, { headers: { utoken: token } })).json()) as any).data.list;
}

/** What each press brought: the address of a picture, the id of a task, or nothing. */
class Presses {
  readonly #all: Promise<{ uid: string; got?: string }>[] = [];

  /**
   * The account is noted at the moment of the press, because somebody else may be signed in when
   * the result arrives. Without a user nothing is begun. A failed press is kept with no result, so
   * that one rejection can't end the wait for the others.
   */
  add(begin: (account: Account) => Promise<string | undefined>): void {
    const { account } = projectSource();
    if (!account.uid) return;
    const got = begin(account).catch(() => undefined);
    this.#all.push(got.then(value => ({ uid: account.uid, got: value })));
  }

  /** Everybody comes back for what is theirs. */
  async end(comeBack: () => void) {
    // Signs people in again and again until every press has settled, as a press may have to wait
    // for its own user to return.
    const timer = setInterval(comeBack, 60);
    return Promise.all(this.#all).finally(() => clearInterval(timer));
  }
}

/**
 * Gives the steps that a round picks from by name. The two queues are shared by all steps of the
 * round, so presses, cancellations and changes of the user meet in them.
 */
function stepsOf(presses: Presses, people: readonly Account[], random: Random): Record<string, () => unknown> {
  const [sharpening, styling] = [useEnhanceTaskQueue(5, 5), useAiFilterQueue(5, 5)];
  const queues = [sharpening, styling];
  // Tries both queues and swallows each refusal, so the caller needn't know which queue holds the
  // task.
  const cancelQuietly = ({ taskId }: { taskId: string }) =>
    Promise.all(queues.map(queue => queue.cancelTask(taskId).catch(() => undefined)));
  return {
    sharpen: () => presses.add(async () => (await sharpen(sharpening, 'one')).imageUrl),
    restyle: () =>
      presses.add(async () => {
        const task = { originDisplayId: 'e1', taskName: 'one', thumbnail: picture, aiFilterName: 'ink' };
        return (await styling.addTask(task)).imageUrl;
      }),
    generate: () =>
      presses.add(async account => {
        const body = { scene: 'Sorvane', samples: 1, width: 8, height: 8, text_prompts: [{ text: 'fox' }] };
        const send = async () => (await submitGenerate(body, account.token)).data;
        // Gives the id of the task and not an address, which is why the final check treats the
        // scene 'Sorvane' differently.
        return (await commitTask(body, account, send, 5)).task_id;
      }),
    // Not awaited, so that cancelling runs alongside the steps that follow.
    cancel: () => void random.pick(queues).queue.forEach(task => void cancelQuietly(task)),
    // The entry with an empty uid stands for nobody: presses are then ignored until someone signs
    // in.
    somebodyElse: () => online.signIn(random.pick([...people, { uid: '', token: '' }])),
    wait: () => delay(random.below(40)),
  };
}

/**
 * Lays several kinds of faults over the AI requests, at intervals that differ from round to round,
 * so that they coincide in changing ways.
 */
function failNowAndThen(random: Random): void {
  const { faults } = online.simulator;
  faults.add({ family: 'ai', name: 'lost', every: 3 + random.below(6) });
  faults.add({ family: 'ai', name: 'failing', every: 5 + random.below(6) });
  faults.add({ family: 'ai', name: 'damaged', path: '/commit', every: 4 + random.below(6) });
  faults.add({ family: 'ai', name: 'slow', every: 7, delay: 20 });
}

/**
 * Plays one round: 40 random steps under faults, then a wait until all presses have settled, then
 * the comparison of what arrived with what the simulator made and charged.
 */
async function beginRandomTasks(random: Random): Promise<void> {
  const people = [online.ann, online.ben];
  const { faults } = online.simulator;
  faults.clear();
  for (const { uid } of people) online.ai.giveCredits(1000, uid);
  // Tasks of earlier rounds remain listed, so their ids are set aside and only new ones are
  // compared.
  const known = new Set((await Promise.all(people.map(listOf))).flat().map(({ id }) => id));
  const credits = people.map(({ uid }) => online.ai.creditsOf(uid));

  const presses = new Presses();
  const steps = stepsOf(presses, people, random);
  failNowAndThen(random);
  // 'wait' is listed twice, which makes it 2 of 7 entries.
  for (let step = 0; step < 40; step++) await steps[random.pick([...Object.keys(steps), 'wait'])]();
  if (random.chance()) faults.clear();
  const brought = await presses.end(() => online.signIn(random.pick(people)));
  // Must come before the lists are fetched below, or a fault could hit the check itself.
  faults.clear();

  for (const [i, account] of people.entries()) {
    const made = (await listOf(account)).filter(({ id }) => !known.has(id));
    const there = made.map(({ id, scene, result }) => (scene === 'Sorvane' ? id : result[0]?.image_url));
    const got = brought.flatMap(one => (one.uid === account.uid && one.got ? one.got : []));
    // Sorted because the order of arrival is random. Duplicates stay in, so a picture brought
    // twice, or made but never brought, fails here.
    expect(got.sort()).toEqual(there.sort());
    // Three new tasks must have lowered the balance by exactly three times COST, however often
    // requests were repeated.
    expect(credits[i] - online.ai.creditsOf(account.uid)).toBe(COST * made.length);
  }
}
