import { PROCESSING_EVENT } from '@/protocol/processing';

export type JobButton = 'minimize' | 'cancel' | 'pause' | 'continue' | 'redo' | 'ok';

const ROWS: Partial<Record<PROCESSING_EVENT, JobButton[]>> = {
  [PROCESSING_EVENT.DISCONNECT]: ['minimize', 'ok'],
  [PROCESSING_EVENT.BEFORE_START]: ['cancel'],
  [PROCESSING_EVENT.START_PROCESS]: ['minimize', 'cancel', 'pause'],
  [PROCESSING_EVENT.PAUSE_PROCESS]: ['minimize', 'cancel', 'continue'],
  [PROCESSING_EVENT.DRAIN]: ['minimize'],
  [PROCESSING_EVENT.HEAT_STARTED]: ['cancel'],
  [PROCESSING_EVENT.FINISH_PROCESS]: ['redo', 'ok'],
  [PROCESSING_EVENT.CANCEL_PROCESS]: ['redo', 'ok'],
};

/** What one can do with a job in this state. */
export const buttonsOf = (status: PROCESSING_EVENT): JobButton[] =>
  ROWS[status] ?? ROWS[PROCESSING_EVENT.FINISH_PROCESS]!;
