/*
 * Builds the reporting functions of the picture panel from two small factories, `event` and
 * `click`. Each exported function sends one fixed event name, prefixed with 'Imagora_', and may be
 * given further properties when called.
 */
import { sensorsTrack } from '@/platform/analytics/usage-client';

type Properties = Record<string, unknown>;

/** Usage events of the panel for new pictures. */
const dataReport = (name: string, properties: Properties = {}): void =>
  sensorsTrack(`Imagora_${name}`, { item_type: 'Imagora', ...properties });

/**
 * Properties of the call are spread last and so win over the fixed ones of the same name.
 */
const event =
  (name: string, fixed: Properties = {}) =>
  (properties?: Properties): void =>
    dataReport(name, { ...fixed, ...properties });
/**
 * All clicks share the event 'Imagora_buttonClick' and differ by `elementId`:
 * `sensorClickHistoryEnter()` sends it with 'historyEnter'.
 */
const click = (elementId: string) => event('buttonClick', { elementId });

export const sensorClickGenerate = event('generate');
export const sensorClickGenerateResult = event('generateResult');
/**
 * Reported as a button click, in spite of its name.
 */
export const sensorShowStyleChange = click('styleChange');
export const sensorClickHistoryEnter = click('historyEnter');
export const sensorClickCreditsBuy = click('creditsBuy');
export const sensorClickCreditsDetail = click('creditsDetail');
export const sensorClickCreditsRules = click('pointRules');
export const sensorShowNotEnoughPop = event('closeCentralPop', { elementId: 'CreditsexhaustedPop' });
export const sensorConfirmNotEnoughPop = click('PurchaseConfirmed');
export const sensorConfirmCreditsBuyPop = click('confirmBuyCreditsPop');
export const sensorRetryCreditsBuyPop = click('retryBuyCreditsPop');
/**
 * An event of its own, without an `elementId`, so it isn't among the button clicks.
 */
export const sensorClickRandomPrompt = event('shufflePromptClick');
export const sensorClickHistoryDetail = click('historyDetail');
export const sensorClickHistoryImport = event('importCanvas');
export const sensorClickHistory3dView = click('3dView');
export const sensorClickHistoryDelete = click('historyDelete');
export const sensorClickHistoryDislike = click('destruction');
// Evaluations know this one with the prefix twice.
export const sensorClickHistoryDislikeConfirm = event('Imagora_dialogOperation', { name: 'destruction' });
export const sensorClickHistoryRegenerate = click('generateAgain');
