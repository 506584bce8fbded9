/*
 * Runs TabCloser and Quit together on simulated ports and checks which tabs stay and how often the
 * user is asked. `setUp` keeps the open tabs in one array that `deleteView` shortens, and a
 * behaviour for each id decides how the project and its user answer. `confirmSave` calls back into
 * the closer to release the tab, so ports and closer depend on each other. Random delays vary the
 * order of the answers.
 */
import { describe, expect, it, vi } from 'vitest';
import { Quit } from './quit';
import { TabCloser, type ClosingPorts, type SaveChoice } from './tab-closer';
import type { TabRecord } from './tab-record';

/**
 * Stands in for the closer's usual limit, so that the silent cases end quickly.
 */
const LIMIT = 40;
const soon = (most: number) => new Promise(done => setTimeout(done, Math.random() * most));
const never = new Promise<never>(() => {});
const tab = (id: string, fields: Partial<TabRecord> = {}): TabRecord => ({
  id,
  key: 'project',
  name: id,
  isChanged: false,
  status: 'loaded',
  ...fields,
});

interface Behaviour {
  /**
   * Without a choice the question is answered with `cancel`.
   */
  choice?: SaveChoice;
  /** The user cancels the file dialog. */
  cancelsSave?: boolean;
  /**
   * Requests to the project reject after their limit, or stay pending for ever when the limit is
   * 0.
   */
  isSilent?: boolean;
  forces?: boolean;
}

const setUp = (tabs: TabRecord[], behaviour: Record<string, Behaviour> = {}) => {
  // A copy, so that deleting leaves the caller's array as it is.
  const open = [...tabs];
  const of = (id: string) => behaviour[id] ?? {};
  const answer = (id: string, limit: number) =>
    of(id).isSilent
      ? limit
        ? new Promise((_, fail) => setTimeout(() => fail(new Error('timeout')), limit))
        : never
      : soon(8);
  const ports = {
    find: vi.fn(id => open.find(entry => entry.id === id)),
    tellJobRuns: vi.fn(async () => void (await soon(5))),
    askToSave: vi.fn(async ({ id }) => {
      await soon(5);
      return of(id).choice ?? 'cancel';
    }),
    askToForce: vi.fn(async ({ id }) => of(id).forces ?? false),
    exitEditing: vi.fn(id => answer(id, LIMIT)),
    confirmSave: vi.fn(async (id, choice, limit) => {
      await answer(id, limit);
      // The project gives its tab up after `no` and after a completed save. A cancelled save
      // settles without a release, which the closer takes, after its grace period, as a tab that
      // stays.
      if (choice === 'no' || (choice === 'local' && !of(id).cancelsSave)) await closer.release(id);
    }),
    deleteView: vi.fn(async id => {
      await soon(5);
      // For an id that is gone, findIndex gives -1, which `>>> 0` turns into 4294967295. That lies
      // past the end, so nothing is removed; a plain -1 would take the last tab.
      open.splice(open.findIndex(entry => entry.id === id) >>> 0, 1);
    }),
  } satisfies ClosingPorts;
  const closer: TabCloser = new TabCloser(ports, LIMIT);
  const quitApp = vi.fn();
  let hasJob = false;
  const { tellJobRuns } = ports;
  const quit = new Quit(
    { tabs: () => open, currentId: () => 'home', jobRuns: () => hasJob, tellJobRuns, quitApp },
    closer,
  );
  const setJob = (runs: boolean) => (hasJob = runs);
  const ids = () => open.map(({ id }) => id);
  return { ports, closer, quit, quitApp, ids, setJob };
};

describe('closing a tab', () => {
  it.each([
    ['an unchanged project', {}, {}, true],
    ['changes that are thrown away', { isChanged: true }, { choice: 'no' }, true],
    ['changes that are saved', { isChanged: true }, { choice: 'local' }, true],
    ['a question that is left', { isChanged: true }, { choice: 'cancel' }, false],
    ['a save that is cancelled', { isChanged: true }, { choice: 'local', cancelsSave: true }, false],
    ['a running job', { status: 'isProcessing' }, {}, false],
    ['a crashed project', { status: 'noResponse' }, { isSilent: true }, true],
    ['a silent project that is forced', {}, { isSilent: true, forces: true }, true],
    ['a silent project that is kept', {}, { isSilent: true }, false],
    ['a web page', { key: 'embedPage', status: undefined }, { isSilent: true }, true],
  ] as [string, Partial<TabRecord>, Behaviour, boolean][])('%s', async (_, fields, behaviour, isGone) => {
    // The crashed project and the web page go although they are silent, because the closer asks
    // only projects that still respond. The second tab shows that closing one leaves its neighbour
    // alone.
    const { closer, ids } = setUp([tab('a', fields), tab('b')], { a: behaviour });
    expect(await closer.close('a')).toBe(isGone);
    expect(ids()).toEqual(isGone ? ['b'] : ['a', 'b']);
    // An entry left behind would make later requests join a closing that has already ended.
    expect(closer.isClosing('a')).toBe(false);
  });

  it('asks once when it is wanted twice', async () => {
    const { closer, ports } = setUp([tab('a', { isChanged: true })], { a: { choice: 'no' } });
    // Both calls are made before the first can settle, so the second gets the promise of the
    // first.
    expect(await Promise.all([closer.close('a'), closer.close('a')])).toEqual([true, true]);
    expect(ports.askToSave).toHaveBeenCalledTimes(1);
    expect(ports.deleteView).toHaveBeenCalledTimes(1);
  });

  it('offers to give up a save that hangs when the user asks again', async () => {
    const { closer, ports } = setUp([tab('a', { isChanged: true })], { a: { choice: 'local', forces: true } });
    // Neither an answer nor a release will come, so only the second request can end this closing.
    ports.confirmSave.mockReturnValue(never);
    const closed = closer.close('a');
    // However long a busy computer takes to begin, the question is due this long after the save has begun.
    await vi.waitFor(() => expect(ports.confirmSave).toHaveBeenCalled(), 30_000);
    // The closer ignores repeated requests until LIMIT milliseconds of saving have passed; 45 is
    // just beyond 40.
    await new Promise(done => setTimeout(done, LIMIT + 5));
    expect(ports.askToForce).not.toHaveBeenCalled();
    // This one leads to the question, and the answer to force resolves the promise that the first
    // call returned.
    void closer.close('a');
    expect(await closed).toBe(true);
  });
});

describe('quitting', () => {
  it('ends in one quit or one refusal, whatever the order of the answers', async () => {
    for (let round = 0; round < 15; round++) {
      // Rounds 0, 3, 6, 9 and 12 cancel the save of `d`, the last tab, so the quit is refused
      // after the other three have gone.
      const keeps = round % 3 === 0;
      const { quit, quitApp, closer, ids } = setUp(
        [tab('a'), tab('b', { isChanged: true }), tab('c'), tab('d', { isChanged: true })],
        { b: { choice: 'local' }, d: keeps ? { choice: 'local', cancelsSave: true } : { choice: 'no' } },
      );
      // The user closes the window again and a tab by hand meanwhile.
      const results = await Promise.all([quit.start(), soon(10).then(() => quit.start()), closer.close('c')]);
      // Both starts share one result, while `c` closes in either case, by hand or together with
      // the quit.
      expect(results).toEqual([!keeps, !keeps, true]);
      expect(quitApp).toHaveBeenCalledTimes(keeps ? 0 : 1);
      expect(ids()).toEqual(keeps ? ['d'] : []);
    }
  });

  it('does not go on by itself after a refusal', async () => {
    const { quit, quitApp, closer } = setUp([tab('a', { isChanged: true }), tab('b')], { a: { choice: 'cancel' } });
    expect(await quit.start()).toBe(false);
    // The quit ended at `a`, so emptying the strip further must not revive it.
    await closer.close('b');
    expect(quitApp).not.toHaveBeenCalled();
  });

  it('leaves all tabs open while a machine works, also when the page of its job has crashed', async () => {
    // The closer alone would let the crashed `b` go without a question, so the quit has to look
    // for a job before it closes anything.
    const { quit, quitApp, ports, ids, setJob } = setUp([tab('a'), tab('b', { status: 'noResponse' })]);
    setJob(true);
    expect(await quit.start()).toBe(false);
    expect(ports.tellJobRuns).toHaveBeenCalledTimes(1);
    expect(ids()).toEqual(['a', 'b']);
    setJob(false);
    expect(await quit.start()).toBe(true);
    expect(quitApp).toHaveBeenCalledTimes(1);
  });
});
