/*
 * Generates lead lines for the selected elements and reports how it went. The selection goes
 * through the store to the device package; the code of the answer picks the message, and its data
 * names the lines to highlight or the elements to select. A loading message and `isGenerating`
 * span the whole run.
 */
import { ref } from 'vue';
import { gtmTangentLineAutoGenerate } from '@/platform/analytics/editor-events';
import { useMessageStore } from '@/platform/message-store';
import { ErrorCode, type TangentLineType } from '@/protocol/lead-lines';
import { useEditorStore } from '@/project/stores/editor-store';
import type { TextKey } from '@/texts';
import { useTangentLineStore } from './tangent-line-store';
import { tellResult } from './tell-result';

/**
 * A code that is missing here ends without a message.
 */
const GENERATED: Partial<Record<ErrorCode, TextKey>> = {
  [ErrorCode.HAS_NO_CLOSE_PATH]: 'editor.v1_0.lead_generation_completed',
  [ErrorCode.ILLEGAL_TYPE]: 'editor.v1_0.lead_ins_cannot',
  [ErrorCode.HAS_FAIL_LINE]: 'editor.v1_0.failed_please_modify',
  [ErrorCode.ALL_DISPLAY_UNCLOSED]: 'editor.v1_0.open_shapes_cannot',
  [ErrorCode.DISPLAY_GENERATOR_FAIL]: 'editor.v1_0.lead_generation_completed',
  [ErrorCode.ILLEGAL_TYPE_BITMAP]: 'editor.v1_0.lead_ins_cannot',
};
const WAITING = 'tangentLineGenerating';

/** Makes lead lines for the selection. */
export function useGeneratingLines() {
  const editor = useEditorStore();
  const store = useTangentLineStore();
  const messages = useMessageStore();
  const isGenerating = ref(false);

  async function generate(type: TangentLineType, length: number): Promise<void> {
    isGenerating.value = true;
    // Duration 0 keeps the message open until it is destroyed by its key below.
    messages.pushMessage({
      key: WAITING,
      type: 'loading',
      contentI18nKey: 'editor.v1_0.generating_leadins',
      options: { duration: 0 },
    });
    // Copied before the wait, as the selection is cleared afterwards and the analytics still need
    // what was asked for.
    const targets = [...editor.selected.data] as { id?: string; type: string; isCompoundPath?: boolean }[];
    try {
      const ids = targets.flatMap(({ id }) => id ?? []);
      const wanted = { tangentLineType: type, length };
      const { code, data = [] } = (await store.generateAuto(ids, wanted, { needRecord: true })) ?? {};
      editor.canvas?.clearSelected();
      if (!code) tellResult('success', 'editor.v1_0.leadin_generation_completed');
      else if (GENERATED[code]) tellResult('error', GENERATED[code]);
      // Failed lines are highlighted in place of a new selection, so they stand out for
      // correction.
      if (code === ErrorCode.HAS_FAIL_LINE) store.highlightLine(data.map(({ id }) => id));
      else if (data.length) selectAgain(data);
      gtmTangentLineAutoGenerate(type, length, targets, code, data);
    } finally {
      // Also runs after a failure, so neither the message nor the flag can stay behind; the error
      // itself still reaches the caller.
      messages.destroyMessage({ key: WAITING, immediateClose: true });
      isGenerating.value = false;
    }
  }

  // Selects whole groups: if 'a' was made with group tag 'g', the other elements tagged 'g' are
  // selected with it.
  function selectAgain(made: { id: string; groupTag?: string }[]): void {
    const ids = new Set(made.map(({ id }) => id));
    // Empty tags must go: an undefined one in the set would match every element without a group
    // and select them all.
    const groups = new Set(made.map(({ groupTag }) => groupTag).filter(Boolean));
    const elements = editor.canvas?.getInteractiveElements() ?? [];
    editor.canvas?.updateSelectedByIds(elements.filter(({ id, groupTag }) => ids.has(id) || groups.has(groupTag)));
  }

  return { isGenerating, generate };
}
