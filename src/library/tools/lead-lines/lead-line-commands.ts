/*
 * Offers a command that removes the lead lines of the selected elements. Both its visibility and
 * its run read the selection afresh through the store.
 */
import { useEditorStore } from '@/project/stores/editor-store';
import type { Command, FeatureCommandId } from '@/project/command';
import { useTangentLineStore } from './tangent-line-store';

const selected = () => useEditorStore().selected.data.flatMap(({ id }) => id ?? []);

export const leadLineCommands = {
  'leadLines.remove': {
    labelKey: 'editor.v1_0.delete_leadin',
    // Without a device package the answer is undefined, which hides the command, too.
    visible: () => useTangentLineStore().hasTangentLine(selected()) === true,
    run: () => useTangentLineStore().removeTangentLine(selected(), { needRecord: true }),
  },
} satisfies Record<FeatureCommandId, Command>;
