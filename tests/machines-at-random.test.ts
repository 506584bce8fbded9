/*
 * Plays random deeds on two benches, a laser at a cable and a printer in the network, which share
 * one computer. Before each step it waits until queued prints have begun, then picks a bench and a
 * deed that fits its state. After the deed, both benches must offer a way to stop their machines,
 * the other site must be unchanged, and no print may have ended unexpectedly. The steps pile up in
 * history, which a failure quotes.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Bench } from './helpers/benches/bench';
import { Computer } from './helpers/benches/computer';
import { type Deed, makeDeeds } from './helpers/benches/deeds';
import { CableSite, NetworkSite, type Site } from './helpers/benches/site';
import { canMount } from './helpers/lying-drive';
import { network } from './helpers/own-network';
import { inRandomRounds } from './helpers/random';
import { smallDisk } from './helpers/small-disk';

/**
 * What virtual time can't see: whether screens offer what is needed. What networks, cables and other computers do to
 * machines, `extensions/core/histories.test.ts` tries.
 */

const computer = new Computer(canMount ? smallDisk(600) : undefined);
const laser = new CableSite('Workshop', 'Marlo');
const printer = new NetworkSite('Shirts', 'KM410', `${network}.3`);
const sites: Site[] = [laser, printer];
const benches = sites.map(site => new Bench(site, computer));
const deeds = makeDeeds(computer, printer);
const history: string[] = [];

beforeAll(async () => {
  await printer.side.listen();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  await benches[0].beginWithComputer();
  await benches[1].begin();
}, 180_000);
afterAll(async () => {
  await Promise.all([...App.running].map(app => app.close()));
  for (const site of sites) {
    await site.dispose();
    site.machine.dispose();
  }
  computer.disk?.remove();
});

/** Whoever stands beside it must be able to stop it: some view offers that, or the machine stands still. */
async function isInHand({ site, state, hasCrashed, maker, jobs, waiting }: Bench): Promise<boolean> {
  // Framing can be stopped from the project's page alone, so a bench whose project has crashed is
  // not in hand while its machine frames.
  if (state === 'FRAME_WORKING')
    return !hasCrashed && maker.project.evaluate(() => document.body.innerText.includes('Stop framing'));
  for (const job of waiting) if (!(await computer.offers(job)).includes('Cancel task')) return false;
  // A machine at rest needs no buttons, and a job that isn't among this bench's own is not for it
  // to stop.
  if (!site.isAtWork || !jobs.has(site.job)) return true;
  const offers = await computer.offers(site.job);
  // Cancelling alone isn't enough: a running job must also offer Pause, and one in any other state
  // Continue.
  const next = state === 'START_PROCESS' ? 'Pause' : 'Continue';
  return offers.includes('Cancel task') && offers.includes(next);
}

/** Somebody else may hold the machine since their hands are in it. */
async function isLeftToOthers(bench: Bench): Promise<boolean> {
  if (bench.hasCrashed || bench.state !== 'ELSEWHERE') return true;
  const shown = ['#process-pause', '#process-continue', '#process-cancel'].map(button => bench.isVisible(button));
  return !(await Promise.all(shown)).includes(true);
}

/**
 * A deed without "with" suits both sites. One marked 'printer' gives true === false at the laser
 * and drops out; with any other mark it gives false === false and stays. A missing "if" counts as
 * fulfilled.
 */
const isPossible = (deed: Deed, bench: Bench): boolean =>
  deed.when.includes(bench.state) &&
  (!deed.with || (deed.with === 'printer') === bench.site.isPrinter) &&
  (deed.if?.(bench) ?? true) &&
  !(deed.onPage && bench.hasCrashed) &&
  !(deed.needsCrash && !bench.hasCrashed);

/**
 * Prints that the machine has ended though the site doesn't list them as ended. A machine without
 * prints gives an empty list.
 */
const wronglyEnded = ({ machine, ended }: Site) =>
  machine.prints?.list.filter(print => print.ended && !ended.has(print.taskId)) ?? [];

// The timeout is the longest delay that a Node timer takes, 2147483647 ms or almost 25 days, so
// the waits inside decide when a step has failed.
it(
  'lets nobody stand beside a machine that can’t be stopped',
  async () => {
    await inRandomRounds({ rounds: 1 }, async random => {
      for (let step = 0; step < 8; step++) {
        // Between two prints a printer rests for a moment, and then goes on by itself.
        const isSettled = () => sites.every(site => site.isAtWork || site.waiting.length === 0);
        await waitFor(isSettled, 'the next print');
        const bench = random.pick(benches);
        const possible = Object.entries(deeds).filter(([, deed]) => isPossible(deed, bench));
        // Each deed enters the draw as often as its weight says: with weight 3 beside a single
        // deed of weight 1, it comes up three times in four.
        const [name, { run }] = random.pick(possible.flatMap(one => Array<typeof one>(one[1].weight ?? 1).fill(one)));
        history.push(`${bench.name} at ${bench.state}: ${name}`);
        if (process.env.LOOK) process.stderr.write(`${history.at(-1)}\n`);
        await computer.leaveLostProjects();
        const others = sites.filter(site => site !== bench.site);
        // Taken just before the deed, since it may change its own site but must leave the other as
        // it was.
        const before = others.map(({ summary }) => summary);
        try {
          await run(bench, random);
          for (const one of benches) {
            await waitFor(() => isInHand(one), `a way to stop ${one.name} (${one.site.summary})`, 6000);
            await waitFor(() => isLeftToOthers(one), `the end of buttons for another’s job at ${one.name}`, 6000);
          }
          expect(others.map(({ summary }) => summary)).toEqual(before);
          expect(sites.flatMap(wronglyEnded)).toEqual([]);
        } catch (error) {
          await computer.app.look('machines at random');
          throw new Error(`${(error as Error).message} after: ${history.slice(-12).join('; ')}`, { cause: error });
        }
      }
    });
    // The end of the application ends framing.
    const [bench] = benches;
    // The frame deed gets no source of randomness here, so its run must not use the second
    // argument.
    if (bench.state === 'IDLE' && !bench.hasCrashed) await deeds.frame.run(bench, undefined!);
    const { app } = computer;
    app.host.kill('SIGTERM');
    await app.exited();
    expect(laser.machine.work.isAt('FRAME_WORKING')).toBe(false);
  },
  2 ** 31 - 1,
);
