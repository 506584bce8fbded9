import { path } from '../bridge';

export function basename(file: string): string {
  return path ? path.basename(file) : (file.split(/[\\/]/).pop() ?? '');
}

export function extname(file: string): string {
  return path ? path.extname(file) : (/[^.\\/](\.[^.\\/]*)$/.exec(file)?.[1] ?? '');
}

/** Unique without asking anybody: the time and eight random digits. */
export function generateFileName(): string {
  const [random] = crypto.getRandomValues(new Uint32Array(1));
  return `${Date.now()}${random.toString(16).padStart(8, '0')}`;
}

/** What a request to open a project carries. */
export interface OpenFile {
  path: string;
  name: string;
  file: string | File;
}

export function fileToOpenFile(file: string | File): OpenFile {
  return typeof file === 'string'
    ? { path: file, name: basename(file), file }
    : { path: (file as File & { path?: string }).path ?? '', name: file.name, file };
}
