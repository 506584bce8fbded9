import { useEditorStore } from '@/project';
import { defineCommands } from '@/project/command';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';

const editor = () => useEditorStore();
const texts = () => editor().selected.data.filter(({ type }) => type === DISPLAY_TYPE.TEXT);

/** What becomes of texts. */
export const textCommands = defineCommands({
  textToPath: {
    labelKey: 'editor.v1_0.convert_to_path',
    visible: () => texts().length > 0,
    enabled: () => !editor().isEditingMode,
    run: () => editor().canvas?.toPath('selected', { type: DISPLAY_TYPE.TEXT }),
  },
  splitText: {
    labelKey: 'editor.v1_0.split_character',
    visible: () => texts().length > 0,
    enabled: () => !editor().isEditingMode && texts().some(({ text }) => [...String(text ?? '')].length > 1),
    run: () => editor().canvas?.releaseText(),
  },
});
