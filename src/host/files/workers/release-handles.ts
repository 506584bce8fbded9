import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { withoutWindow } from '../../system-programs';

export interface UnlockRequest {
  /** The tool that lists and closes file handles. */
  handle: string;
  lines: string[];
  batchSize: number;
}

const HANDLE_LINE = /^(\S+)\s+pid:\s*(\d+)\s+type:\s*(\S+)\s+(\w+):/;

const run = (tool: string, args: string[]) => promisify(execFile)(tool, args, withoutWindow);

/** Closes the file handles that the tool has listed, a batch at a time. */
export const processUnlock = async (
  { handle, lines, batchSize }: UnlockRequest,
  close: (tool: string, args: string[]) => Promise<unknown> = run,
): Promise<void> => {
  for (let start = 0; start < lines.length; start += batchSize) {
    await Promise.all(
      lines.slice(start, start + batchSize).map(async line => {
        const [, name, pid, type, id] = HANDLE_LINE.exec(line) ?? [];
        if (type?.toLowerCase() !== 'file') return;
        console.log('=> [worker][try_unlock_files]', name, pid, type, id);
        await close(handle, ['-c', id, '-p', pid, '-y']);
        console.log('=> [worker][try_unlock_files] unlock file success');
      }),
    );
  }
};
