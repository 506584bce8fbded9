import { writeFileSync } from 'node:fs';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App } from './app';

let app: App;
let project: Frame;
let preview: Frame;
let folder: string;

/** As the job screens do it: the page lies in a frame, and its parent speaks to itself. */
const post = (type: string, data?: unknown) =>
  project.evaluate(message => window.postMessage(message, location.origin), { type, data });
const answered = (type: string) =>
  project.evaluate(
    wanted =>
      new Promise<unknown>(done => {
        const listen = ({ data }: MessageEvent) => {
          if (data?.type !== wanted) return;
          removeEventListener('message', listen);
          done(data.data ?? null);
        };
        addEventListener('message', listen);
      }),
    type,
  );
const draw = async (...lines: string[]) => {
  writeFileSync(`${folder}/preview # 100%.txt`, lines.join('\n'));
  const finished = answered('previewRenderFinish');
  await post('gcode', { gcode: `${folder}/preview # 100%.txt` });
  await finished;
};
/** How much darker than the ground the drawing is, from 0 to 1, around a place given in parts of the area. */
const darkness = (x: number, y: number) =>
  preview.evaluate(
    async ([left, top]) => {
      const canvas = document.querySelector('canvas')!;
      const copy = Object.assign(document.createElement('canvas'), { width: canvas.width, height: canvas.height });
      const context = copy.getContext('2d')!;
      context.drawImage(canvas, 0, 0);
      const { data } = context.getImageData(left * canvas.width - 3, top * canvas.height - 3, 7, 7);
      let darkest = 255;
      for (let at = 0; at < data.length; at += 4) darkest = Math.min(darkest, data[at]);
      return 1 - darkest / 255;
    },
    [x, y],
  );
const markPlace = () => preview.$eval('.gcode-viewer__mark', mark => mark.getBoundingClientRect().x);
const state = () => preview.$eval('.gcode-viewer', viewer => viewer.querySelector('[role=alert]')?.textContent ?? '');

beforeAll(async () => {
  app = await App.start();
  await app.launched();
  project = await app.openProject();
  folder = await project.evaluate(() => (window as unknown as { HxApi: { appDataPath: string } }).HxApi.appDataPath);
  const ready = answered('previewPageReady');
  await project.evaluate(() => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/pages/preview/' });
    frame.style.cssText = 'position: fixed; inset: 0; z-index: 9999; width: 100%; height: 100%; border: 0';
    document.body.append(frame);
  });
  await ready;
  preview = await app.frame(frame => frame.url().includes('/pages/preview/'), 'the viewer');
});
afterAll(() => app?.close());

it('shows a job, and the head on its way', async () => {
  await draw('# blockConfig={"isVector":true}', 'G0X0Y0S0', 'G1X100S500', 'G1Y100', 'G1X0', 'G1Y0', '# END');
  // A square in the middle, almost three quarters as high as the area.
  expect(await darkness(0.5, 0.5)).toBeLessThan(0.1);
  const side = 0.36;
  await expect.poll(() => darkness(0.5, 0.5 - side)).toBeGreaterThan(0.6);
  await expect.poll(() => darkness(0.5, 0.5 + side)).toBeGreaterThan(0.6);

  await post('updateState', { isPreviewStep: true, estimatedDuration: 61 });
  await preview.waitForSelector('.timeline input');
  const start = await markPlace();
  await preview.focus('.timeline input');
  await preview.$eval('.timeline input', slider => {
    (slider as HTMLInputElement).value = '100';
    slider.dispatchEvent(new Event('input'));
  });
  await expect.poll(markPlace).toBeGreaterThan(start + 100);
  await expect.poll(() => darkness(0.5, 0.5 + side)).toBeLessThan(0.1);
  expect(await darkness(0.5, 0.5 - side)).toBeGreaterThan(0.6);
  expect(await preview.$eval('.gcode-viewer__time b', ({ textContent }) => textContent)).toBe('2min');

  // While it is made, nothing of the piece is missing.
  await post('updateState', { isPreviewStep: false });
  const lowerSide = async () => {
    await post('fitToObject');
    return darkness(0.5, 0.5 + side);
  };
  await expect.poll(lowerSide).toBeGreaterThan(0.6);
});

it('says when a job can not be drawn, and goes on with the next', async () => {
  await post('gcode', { gcode: `${folder}/missing.txt` });
  await expect.poll(state).toContain('You can still start processing');
  await draw('G0X0Y0', 'G1X1Y1');
  expect(await state()).toBe('');
});

it('gives everything back when it is asked', async () => {
  const released = await project.evaluate(() => {
    const { port1, port2 } = new MessageChannel();
    window.postMessage({ type: 'startReleaseResource' }, location.origin, [port2]);
    return new Promise(done => (port1.onmessage = ({ data }) => done(data)));
  });
  expect(released).toEqual({ type: 'startReleaseResource' });
  expect(await preview.$('canvas')).toBeNull();
});
