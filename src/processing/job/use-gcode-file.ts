import type { UploadFileInfo } from 'naive-ui';
import { ref } from 'vue';
import { pathOfFile } from '@/platform/files/path-of-file';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { machine } from '../machine';

export interface GcodeFile {
  name: string;
  path: string;
  /** As the user has it; not what was made of it for the machine. */
  isFullPath: boolean;
}

/** The G-code file that the user has chosen, in a form that the machine understands. */
export function useGcodeFile() {
  const chosen = ref<GcodeFile>();
  const isImporting = ref(false);
  /** Of the files that were chosen one after the other, only the last one counts. */
  let choice = 0;

  function forget(): void {
    choice++;
    isImporting.value = false;
    chosen.value = undefined;
  }

  async function choose({ name, file }: UploadFileInfo): Promise<void> {
    const { ext } = machine;
    if (!file || !ext) return;
    forget();
    const mine = choice;
    isImporting.value = true;
    try {
      const path = (await pathOfFile(file)) ?? '';
      const isConverted = Boolean(ext.config.process.importGcodeTransform && ext.transformGcode);
      const ready = isConverted ? await ext.transformGcode!(path) : path;
      if (mine === choice) chosen.value = { name, path: ready, isFullPath: !isConverted };
    } catch (error) {
      // The machine doesn't understand it as it is.
      logger.error('=> G-code file', error);
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.job.file_unreadable' });
    } finally {
      if (mine === choice) isImporting.value = false;
    }
  }

  return { chosen, isImporting, choose, forget };
}
