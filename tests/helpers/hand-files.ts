import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Frame } from 'puppeteer-core';

/** Gives the page files as the system does when they are pasted or dropped. */
export function handFiles(project: Frame, way: 'paste' | 'drop', ...paths: string[]): Promise<void> {
  const files = paths.map(path => ({ name: basename(path), bytes: readFileSync(path).toString('base64') }));
  return project.evaluate(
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
}
