import { fileHelper, isInBrowser } from '../bridge';

/** The user closed the dialog without choosing. */
export class CancelOpenFile extends Error {
  override name = 'CancelOpenFile';

  constructor() {
    super('cancel open file.');
  }
}

const INPUT_ID = 'fileDialog';

/** Gives the chosen path or, in a plain browser page, the chosen file. A cancel rejects. */
export function openFileDialog(extensions: string[] = [], type?: string): Promise<string | File> {
  if (isInBrowser) return openBrowserDialog(extensions);
  return fileHelper.openDialog({
    filters: [{ name: 'file', extensions }],
    properties: ['openFile'],
    type,
  });
}

/** The browser's own file input. */
export function openBrowserDialog(extensions: string[]): Promise<File> {
  return new Promise((resolve, reject) => {
    const known = document.getElementById(INPUT_ID) as HTMLInputElement | null;
    const input = known ?? Object.assign(document.createElement('input'), { id: INPUT_ID, type: 'file', hidden: true });
    input.accept = extensions.map(extension => `.${extension}`).join(',');
    document.body.append(input);

    let timer: ReturnType<typeof setTimeout> | undefined;
    // The page hears of a closed dialog only by getting the focus back.
    const waitForChoice = () => (timer = setTimeout(finish, 1000));
    const finish = () => {
      clearTimeout(timer);
      window.removeEventListener('focus', waitForChoice);
      const file = input.files?.[0];
      input.remove();
      if (file) resolve(file);
      else reject(new CancelOpenFile());
    };
    input.onchange = finish;
    input.oncancel = finish;
    window.addEventListener('focus', waitForChoice, { once: true });
    input.click();
  });
}
