import { useEditorStore } from '@/project/stores/editor-store';
import { defineCommands } from '@/project/command';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { handleUpdateStyle } from './change-texts';
import { selectedTexts as texts } from './text-change';
import { onceWelded } from './once-welded';

const editor = () => useEditorStore();
const hasText = () => texts().length > 0;
const isFree = () => !editor().isEditingMode || editor().isEditingText;

type TextStyle = Record<string, unknown>;

/** What all selected texts have in common; nothing when other things are selected, too. */
export function commonTextStyle(): TextStyle | undefined {
  const [first, ...others] = texts().map(({ style }) => style as TextStyle);
  if (!first || others.length + 1 !== editor().selected.data.length || !isFree()) return undefined;
  return Object.fromEntries(Object.entries(first).filter(([name, value]) => others.every(one => one[name] === value)));
}

/** What becomes of texts. */
export const textCommands = defineCommands({
  weldText: {
    labelKey: 'editor.v1_0.weld_unweld',
    visible: hasText,
    enabled: () => isFree() && editor().selected.data.length === 1,
    run: () => handleUpdateStyle('isWeld', !texts()[0].style?.isWeld),
  },
  textToPath: {
    labelKey: 'editor.v1_0.convert_to_path',
    visible: hasText,
    enabled: () => !editor().isEditingMode,
    run: () => onceWelded((canvas, elements) => canvas.toPath(elements, { type: DISPLAY_TYPE.TEXT })),
  },
  splitText: {
    labelKey: 'editor.v1_0.split_character',
    visible: hasText,
    enabled: () => !editor().isEditingMode && texts().some(({ text }) => [...String(text ?? '')].length > 1),
    run: () => editor().canvas?.releaseText(),
  },
});
