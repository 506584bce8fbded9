/*
 * Shows a refusal to the user and reports it to the usage events. Missing credits go to the
 * caller's own warning, known codes get their text, and other codes the general one.
 */
import { gl } from '../remote-texts';
import { sensorClickGenerate, sensorClickGenerateResult } from '../usage';
import { tellText } from './tell-text';

export interface Refusal {
  code?: number;
  data?: { task_id?: string; message?: string } | null;
}

/** What the user can do something about. */
const NO_CREDITS = 80112;
const REASONS: Record<number, { text: string; reason: string }> = {
  80110: { text: 'generate.valid.maxtask', reason: 'maximumTask' },
  10003: { text: 'generate.valid.prompt', reason: 'prohibitWord' },
};

/** The service makes no picture. `press`: what usage events tell of it. */
export function tellRefusal(refusal: Refusal, press: object, warnOfCredits: () => void): void {
  // A refusal without a code, such as a lost connection, counts as 0 and ends in the general
  // error.
  const { code = 0, data } = refusal;
  const known = REASONS[code];
  if (code === NO_CREDITS) warnOfCredits();
  else if (known) tellText('warning', gl(known.text));
  else tellText('error', gl('generate.valid.server'));
  const reason = code === NO_CREDITS ? 'insufficientPoints' : known?.reason;
  // Unknown codes skip this event; the result below is reported in every case.
  if (reason) sensorClickGenerate({ ...press, is_success: false, fail_reason: reason });
  const { task_id = '', message = JSON.stringify(refusal) } = data ?? {};
  sensorClickGenerateResult({ task_id, is_success: false, fail_reason: message });
}
