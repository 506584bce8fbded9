// Takes the pictures of the newcomer's guide from the running application: `node scripts/draw-guide-pictures.mjs [NAME…]`.
import { writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import sharp from 'sharp';
import { build } from './build.mjs';
import { openTestHelpers } from './test-helpers.mjs';

const folder = resolve('src/pages/public/images/guide');
const wanted = process.argv.slice(2);
const SIZE = { width: 896, height: 560 };
const CURSOR = `<svg xmlns="http://www.w3.org/2000/svg" width="28" height="28" viewBox="0 0 24 24">
<path d="M5 3l14 8-6 1.6L10 19z" fill="#1a1a1e" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/></svg>`;

await build({ keepGoing: true });
const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const { Maker } = await helpers.load('/tests/helpers/maker.ts');
const { SerialSide, SimulatedMachine } = await helpers.load('/simulator/machine/index.ts');

const machine = new SimulatedMachine({ speed: 200, name: 'Workshop' });
const cable = new SerialSide(machine);
await cable.plug();
process.env.LOOMWORK_SERIAL_PORTS = cable.folder;
process.env.LOOMWORK_DISCOVERY_ADDRESS = '127.99.99.1';

const app = await App.start();
const { page } = app;
const pause = time => new Promise(done => setTimeout(done, time));
let maker;
let frames;
let clip;
let at = [700, 500];

const point = ([x, y]) =>
  page.evaluate(
    (left, top, picture) => {
      const cursor = document.querySelector('#guide-cursor') ?? document.createElement('div');
      cursor.id = 'guide-cursor';
      cursor.innerHTML = picture;
      cursor.style = `position:fixed;left:${left - 6}px;top:${top - 4}px;z-index:2147483647;pointer-events:none`;
      document.documentElement.append(cursor);
    },
    x,
    y,
    CURSOR,
  );
/** Shows what is there for some milliseconds. */
const shoot = async delay => {
  await point(at);
  frames.push({ delay, picture: await page.screenshot({ clip }) });
};
const moveTo = async ([x, y]) => {
  const [fromX, fromY] = at;
  for (let step = 1; step <= 6; step++) {
    at = [fromX + ((x - fromX) * step) / 6, fromY + ((y - fromY) * step) / 6];
    await page.mouse.move(...at);
    await shoot(60);
  }
};
/** Where a control of a view lies in the window. */
const placeOf = async (view, selector, text) => {
  const top = view === maker.project ? 40 : 0;
  const find = (query, words) => {
    const all = [...document.querySelectorAll(query)].filter(one => one.getClientRects().length > 0);
    const box = all.findLast(one => !words || one.textContent.includes(words))?.getBoundingClientRect();
    return box && [box.x + box.width / 2, box.y + box.height / 2];
  };
  for (let tries = 0; tries < 100; tries++) {
    const place = await view.evaluate(find, selector, text);
    if (place) return [place[0], place[1] + top];
    await pause(100);
  }
  throw new Error(`${selector} ${text ?? ''} isn't there.`);
};
const click = async (view, selector, text, delay = 900) => {
  await moveTo(await placeOf(view, selector, text));
  await shoot(250);
  await page.mouse.click(...at);
  await pause(700);
  await shoot(delay);
};
/** The same for what looks at more than the press itself. */
const choose = async (selector, text, delay = 900) => {
  await moveTo(await placeOf(maker.project, selector, text));
  await shoot(250);
  await maker.project.evaluate(
    (query, words) => {
      const all = [...document.querySelectorAll(query)].filter(one => one.getClientRects().length > 0);
      all.findLast(one => !words || one.textContent.includes(words)).click();
    },
    selector,
    text,
  );
  await pause(900);
  await shoot(delay);
};

const write = async (name, size = SIZE) => {
  const pictures = await Promise.all(frames.map(({ picture }) => sharp(picture).resize(size).png().toBuffer()));
  const animation = sharp(pictures, { join: { animated: true } });
  const options = { delay: frames.map(({ delay }) => delay), loop: 0 };
  const file = name.endsWith('.gif')
    ? animation.gif({ ...options, colours: 96, dither: 0, interFrameMaxError: 2 })
    : animation.webp({ ...options, quality: 82, effort: 6 });
  await writeFile(resolve(folder, name), await file.toBuffer());
};
const record = async (name, place, act) => {
  if (wanted.length > 0 && !wanted.includes(name)) return;
  frames = [];
  clip = place;
  at = [place.x + place.width * 0.6, place.y + place.height * 0.7];
  await shoot(700);
  await act();
  await shoot(1200);
  await write(name);
  console.log(name, frames.length);
};

const left = { x: 0, y: 0, width: 896, height: 560 };
const right = { x: 304, y: 40, width: 896, height: 560 };

try {
  await app.launched();
  await app.resize(1200, 680);
  maker = await Maker.begin(app);
  const bar = await app.view('common');
  await pause(2500);

  await record('new-project.gif', left, async () => {
    await click(bar, '#addProject', undefined, 600);
    await pause(4000);
    await shoot(1000);
  });
  await maker.show();
  await pause(800);

  await record('insert-element.gif', left, async () => {
    await click(maker.project, '#RECT', undefined, 300);
    await moveTo([330, 250]);
    await page.mouse.down();
    await moveTo([560, 390]);
    await page.mouse.up();
    await pause(500);
    await shoot(700);
    await page.keyboard.press('Escape');
    await click(maker.project, '#SELECT', undefined, 300);
    await click(maker.project, '#TEXT', undefined, 300);
    await moveTo([640, 300]);
    await page.mouse.click(...at);
    await pause(800);
    await page.keyboard.type('Hello', { delay: 60 });
    await pause(500);
  });
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  if (wanted.length > 0) await maker.draw('M 60 50 H 160 V 120 H 60 Z', 'M 200 60 L 260 160 H 140 Z');
  await record('layer-operator.gif', { x: 0, y: 104, width: 922, height: 576 }, async () => {
    await choose('#layer-object', undefined, 1200);
    await moveTo([170, 420]);
  });
  await maker.project.click('#layer-object');
  await record('new-canvas.gif', left, async () => {
    await click(maker.project, '#canvasName', undefined, 700);
    await moveTo([267, 106]);
    await page.mouse.click(...at);
    await pause(1200);
  });
  await maker.project.click('#canvasName');
  await pause(600);
  await record('connect-device.webp', right, async () => {
    await click(maker.project, 'button', 'Connect', 800);
    await moveTo(await placeOf(maker.project, '.machine-row', 'Workshop'));
    await shoot(300);
    await maker.press('Workshop');
    await maker.endGuides();
    await pause(1500);
  });
  if (wanted.length > 0 && !wanted.includes('connect-device.webp')) await maker.connect('Workshop');
  // What the first connection brings lies over the machine.
  await pause(2500);
  const messages = await app.view('message');
  await messages.evaluate(() => document.querySelectorAll('.message-card__close').forEach(card => card.click()));
  await placeOf(maker.project, '#deviceSwitch');
  await pause(1500);

  await maker.draw('M 60 50 H 160 V 120 H 60 Z');
  await record('customized_materials.gif', { x: 160, y: 30, width: 1040, height: 650 }, async () => {
    await choose('#topMenu button', 'Unknown material');
    await choose('button', 'Acrylic, black');
    await choose('button', 'Confirm');
  });
  await maker.select(true);
  await pause(1200);
  await record('object-attr-panel.gif', right, async () => {
    await choose('#objectAttPanel .n-base-selection', 'Score', 700);
    await choose('.n-base-select-option', 'ngrav');
  });
} finally {
  await app.close();
  await cable.dispose();
  machine.dispose();
  await helpers.close();
}
