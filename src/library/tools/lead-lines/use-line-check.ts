/*
 * Runs the lead line check and reports how it went. The check's code decides what follows: success
 * gives a message, and a failure highlights the lines found and opens a dialog whose positive
 * button starts the repair. Lines that the repair hands back are highlighted in turn and left to
 * the user.
 */
import { gtmTangentLineCheck } from '@/platform/analytics/editor-events';
import type { LeadLineEntry } from '@/protocol/lead-lines';
import { t } from '@/texts';
import { useKvxDialog } from '@/ui';
import { Check_Result, useTangentLineStore } from './tangent-line-store';
import { tellResult } from './tell-result';

/**
 * One entry can hold several lines, so two entries with two and one give three ids. A missing
 * result gives an empty list.
 */
const idsIn = (entries: LeadLineEntry[] = []) =>
  entries.flatMap(({ tangentLineData }) => tangentLineData.map(({ id }) => id));

/** Looks for lead lines that cut into something, and offers to mend them. */
export function useLineCheck() {
  const store = useTangentLineStore();
  const dialogs = useKvxDialog();

  async function check(): Promise<void> {
    const { code, result } = await store.checkTangentLine();
    gtmTangentLineCheck(code);
    if (code === Check_Result.SUCCESS) tellResult('success', 'editor.v1_0.leadin_check_passed');
    // A code that is neither success nor failure ends here without a message.
    if (code !== Check_Result.FAIL) return;
    store.highlightLine(idsIn(result));
    dialogs.warning({
      title: t('editor.v1_0.invalid_leadin_detected'),
      content: t('editor.v1_0.agree_modify_position'),
      positiveText: t('editor.v1_0.automodify'),
      negativeText: t('editor.v1_0.do_not_modify'),
      maskClosable: false,
      closeOnEsc: false,
      closable: false,
      onPositiveClick: () => void repair(),
    });
  }

  async function repair(): Promise<void> {
    const left = await store.autoRepair({ needRecord: true });
    if (!left?.length) {
      tellResult('success', 'editor.v1_0.leadin_modified');
      return;
    }
    store.highlightLine(left.map(({ id }) => id));
    tellResult('error', 'editor.v1_0.failed_please_modify');
  }

  return { check };
}
