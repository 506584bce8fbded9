/*
 * Installs a dropped package after the user has agreed to it. The file name alone decides which of
 * three ways is taken, and each way asks first and reports its success as a message. Failures
 * differ: a machine package shows its own error, while the other two throw, so that the caller can
 * name the file.
 */
import { placeOfFile } from '@/platform/files/path-of-file';
import { logger } from '@/platform/logger';
import { useMessageStore, type MessageType } from '@/platform/message-store';
import type { TextKey } from '@/texts/text-keys';
import { neighbours } from '../../neighbours';
import { ask } from '../../question';
import { useLocaleStore } from '../locale-store';

/** Takes a dropped package for machines, a language pack or a module of the program. */
export async function installPackage(file: File): Promise<void> {
  const { name } = file;
  // The last branch also gets .node files whose name doesn't start with kvx_cpp_module; its error
  // reaches the caller.
  if (name.endsWith('.ext')) await installMachinePackage(file);
  else if (name.endsWith('.l10n')) await installLanguage(file);
  else if (name.startsWith('kvx_cpp_module') && name.endsWith('.node')) await replaceModule(file);
  else throw new Error('Nothing takes this file.');
}

async function installMachinePackage(file: File): Promise<void> {
  // Saying no is not a failure: the function returns without any message.
  if (!(await askToInstall(file.name))) return;
  try {
    // Thrown inside the try on purpose of the flow: it ends in the same error message as a failed
    // installation.
    if (!neighbours.device.addExtFile) throw new Error('Nothing takes machine packages here.');
    const extId = await neighbours.device.addExtFile(file);
    // If the list has no entry with this id, or the entry has no name, the message shows the id.
    const deviceName = neighbours.device.extList?.find(entry => entry.extId === extId)?.name ?? extId;
    tell('success', 'device.common.ext_updated_tip', { deviceName });
  } catch (error) {
    logger.error('=> drop: package', error);
    tell('error', 'device.setting.upload_ext_fail');
  }
}

async function installLanguage(file: File): Promise<void> {
  if (!(await askToInstall(file.name))) return;
  // A falsy result becomes an error, so the success message below appears only after an accepted
  // pack.
  if (!(await useLocaleStore().updateLanguageFileByDrag(await placeOfFile(file)))) throw new Error('No language pack.');
  tell('success', 'device.common.new_lang_tip');
}

async function replaceModule(file: File): Promise<void> {
  if (!(await askToInstall(file.name))) return;
  // Loaded at this point rather than at the top, so the bridge module is requested only when a
  // module is to be replaced.
  const bridge = (await import('@/platform/get-bridge')).getBridge();
  if (!bridge) throw new Error('The module can’t be replaced here.');
  // A falsy answer ends quietly, with neither a success message nor an error.
  if (!(await bridge.replaceKVQ(await placeOfFile(file)))) return;
  useMessageStore().pushMessage({
    key: crypto.randomUUID(),
    type: 'success',
    contentNode: 'KVQ replaced successfully',
  });
}

/** Packages run as parts of the program: nobody gets one by dropping a file by mistake. */
async function askToInstall(name: string): Promise<boolean> {
  const answer = await ask({
    title: 'common.dialog.tips',
    content: 'editor.project.install_package',
    contentValues: { name },
    positiveText: 'common.msg.to_installed',
    negativeText: 'common.msg.cancel',
  });
  // Whatever else comes back from the question counts as a refusal.
  return answer === 'yes';
}

const tell = (type: MessageType, contentI18nKey: TextKey, contentI18nArgs?: Record<string, string>) =>
  useMessageStore().pushMessage({ key: crypto.randomUUID(), type, contentI18nKey, contentI18nArgs });
