import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App } from './app';
import { Editor } from './helpers/editor';

let app: App;
let editor: Editor;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-import-'));

beforeAll(async () => {
  app = await App.start();
  editor = await Editor.open(app);
});
afterAll(async () => {
  await app?.close();
  rmSync(folder, { recursive: true });
});

/** Gives the page a file as the system does when it is pasted or dropped. */
const hand = (way: 'paste' | 'drop', ...names: string[]) => {
  const files = names.map(name => ({ name, bytes: readFileSync(join(folder, name)).toString('base64') }));
  return editor.project.evaluate(
    (kind, contents) => {
      const data = new DataTransfer();
      for (const { name, bytes } of contents)
        data.items.add(new File([Uint8Array.from(atob(bytes), character => character.charCodeAt(0))], name));
      const options = { bubbles: true, cancelable: true };
      if (kind === 'paste') document.dispatchEvent(new ClipboardEvent('paste', { ...options, clipboardData: data }));
      else {
        const canvas = document.querySelector('#canvasContainer canvas')!;
        canvas.dispatchEvent(new DragEvent('drop', { ...options, dataTransfer: data, clientX: 600, clientY: 400 }));
      }
    },
    way,
    files,
  );
};

/** Type and size in millimetres of what is selected. */
const selected = () =>
  editor.project.evaluate(() => {
    const { canvas } = (globalThis as any).QCanvasManager;
    return canvas.selected.map((element: any) => {
      const { type, width, height, x, y } = element.toJSON(canvas.viewport);
      return { type, width: Number(width.toFixed(2)), height: Number(height.toFixed(2)), x, y };
    });
  });

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#d02090' } });

it('places a pasted and a dropped picture in their true size, selected, each as one step', async () => {
  await picture(144, 72).png().toFile(join(folder, 'screen.png'));
  await picture(900, 300).withMetadata({ density: 300, orientation: 6 }).jpeg().toFile(join(folder, 'photo.jpg'));
  await hand('paste', 'screen.png');
  await editor.shows({ types: 'BITMAP', selected: 1 });
  expect(await selected()).toMatchObject([{ width: 50.8, height: 25.4 }]);
  await hand('drop', 'photo.jpg');
  await editor.shows({ types: 'BITMAP BITMAP', selected: 1 });
  // Turned as the camera was held.
  expect(await selected()).toMatchObject([{ width: 25.4, height: 76.2 }]);
  await editor.press('Control+z');
  await editor.shows({ types: 'BITMAP' });
  await hand('drop', 'photo.jpg', 'screen.png');
  await editor.shows({ types: 'BITMAP BITMAP BITMAP', selected: 2 });
  await editor.press('Control+z');
  await editor.shows({ types: 'BITMAP' });
});
