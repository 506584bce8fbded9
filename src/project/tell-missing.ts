import { useMessageStore } from '@/platform/message-store';
import { batchCellsOf, isRemoteResource } from '@/recovery/resource-rules';
import type { ProjectDocument } from './document/project-document';

const tell = (text: 'elements_kept' | 'inks_missing' | 'pictures_missing', count: number) =>
  useMessageStore().pushMessage({
    key: text,
    type: 'warning',
    contentI18nKey: `editor.project.${text}`,
    contentI18nArgs: { count: String(count) },
    options: { duration: 8000, keepAliveOnHover: true },
  });

export const tellUnreadable = (records: readonly unknown[]) => tell('elements_kept', records.length);

/** These pictures would be printed with white ink all over. */
export const tellInkless = (pictures: readonly unknown[]) => tell('inks_missing', pictures.length);

/** A file has only the address of some contents: once they are gone from there, they are lost. */
export function tellMissing({ canvas }: ProjectDocument): void {
  const contents = canvas.flatMap(({ displays, batchData }) => [
    ...displays.map(record => [record?.base64, record?.dPath, record?.extraChannels]),
    ...[...batchCellsOf(batchData)].map(({ cell, field }) => [cell.sourceData![field]]),
  ]);
  const missing = contents.filter(fields => fields.some(isRemoteResource));
  if (missing.length) tell('pictures_missing', missing.length);
}
