import type { FilePicker } from '@/protocol/shell-page';

/** The system's own dialog for files to open; nothing is chosen when it is cancelled. */
export const pickFiles = ({ accept, multiple, folder }: FilePicker): Promise<File[]> =>
  new Promise(resolve => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.multiple = multiple;
    input.webkitdirectory = folder;
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
