import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const laser = new SimulatedMachine({ speed: 200, name: 'Workshop' });
const side = new NetworkSide(laser, `${network}.2`);
let app: App;
let maker: Maker;

async function* ofText(text: string) {
  yield Buffer.from(text);
}

/** A slope: 1 mm higher for each 10 mm to the right. */
const heightAt = (x: number) => x / 10;

beforeAll(async () => {
  laser.heightAt = heightAt;
  await side.listen();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  maker = await Maker.start();
  ({ app } = maker);
  await maker.connect('Workshop', 'Wi-Fi');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await side.close();
  laser.dispose();
});

it('measures a curved workpiece and keeps the head at its height', async () => {
  await maker.draw('M60 60H160V100H60Z');
  await maker.press('Laser flatbed');
  await maker.press('Curved surface');
  await maker.press('Process');
  await maker.sees('Please measure the curved surface first');

  await maker.press('Curve-measure');
  await maker.press('Measure');
  await maker.sees('Heights from 5.5 to 16.5 mm');
  await maker.press('Done');
  await maker.start();
  await waitFor(() => laser.work.isAt('FINISH_PROCESS', 'IDLE') && laser.head.record.length > 0, 'the job', 60_000);
  const burns = [...laser.head.record].filter(({ power }) => power > 0);
  expect(burns.length).toBeGreaterThan(10);
  for (const { x, z } of burns) expect(z).toBeCloseTo(heightAt(x), 1);

  await maker.press('OK');
  laser.head.record.clear();
  await maker.press('Framing');
  await waitFor(() => laser.head.record.length > 300, 'the way around the piece', 60_000);
  await maker.press('Stop framing');
  await waitFor(() => laser.work.isAt('IDLE'), 'the end of framing', 60_000);
  // It never comes below the slope, and rests on it but for the way to its beginning.
  const heights = [...laser.head.record].map(({ x, z }) => z - heightAt(x));
  expect(Math.min(...heights)).toBeGreaterThan(-0.05);
  expect(heights.filter(height => height < 0.05).length / heights.length).toBeGreaterThan(0.8);

  // Another computer makes a piece: what it leaves there may be higher.
  await laser.store('theirs.gcode', ofText('G1X9F6000\n'));
  laser.pressButton();
  await waitFor(() => laser.work.isAt('IDLE'), 'the end of the other job', 60_000);
  laser.head.record.clear();
  for (const way of ['Framing', 'Process']) {
    await maker.press(way);
    await maker.sees('Please measure the curved surface first');
    await waitFor(() => maker.project.evaluate(() => !document.body.innerText.includes('Please measure')), 'its end');
  }
  expect(laser.head.record.length).toBe(0);

  // Something flat takes its place, and the head comes down to it.
  await maker.press('Curved surface');
  await maker.press('Laser flatbed');
  laser.head.record.clear();
  await maker.start();
  await maker.sees('Processing complete');
  expect(new Set(laser.head.record.burns().map(({ z }) => z))).toEqual(new Set([0]));
  await maker.press('OK');

  // What comes back by undo may lie there no more, like what comes from another computer.
  await maker.press('Undo');
  await maker.sees('Curve-measure');
  laser.head.record.clear();
  await maker.press('Framing');
  await maker.sees('Please measure the curved surface first');
  expect(laser.head.record.length).toBe(0);
}, 180_000);
