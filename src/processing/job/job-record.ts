import { PROCESSING_STEP_NAMES } from '@/protocol/processing';
import type { DeviceExtension } from '@/project/device-extension';
import type { JobTimer } from './job-timer';

/** What the page knows of a machine's job. */
export interface JobRecord {
  /** The estimate in seconds; -1 while there is none. */
  totalTime: number;
  /** The duration that the screens and the countdown use; -1 while there is none. */
  hasGenerateTotalTime: number;
  hasCountTotalTime: boolean;
  /** The end that was reported, once for each job. */
  trackedResult?: 'cancel' | 'finish';
  /** The job is there: it can be framed, exported and started. */
  isCalculatedGCode: boolean;
  /** Why there is no job: the key of a text, or a sentence. */
  buildFailure: string;
  /** The step of the job screens; empty for the first. */
  stepName: string;
  gcodeExportVisible: boolean;
  taskId: string;
  /** In milliseconds, as the timer last told. */
  timeUse: number;
  timer: JobTimer | null;
  calculatingTotalTime: boolean;
  /** Null until the job starts. */
  isCountingDown: boolean | null;
}

export const createJobRecord = (): JobRecord => ({
  totalTime: -1,
  hasGenerateTotalTime: -1,
  hasCountTotalTime: false,
  trackedResult: undefined,
  isCalculatedGCode: false,
  buildFailure: '',
  stepName: '',
  gcodeExportVisible: false,
  taskId: '',
  timeUse: 0,
  timer: null,
  calculatingTotalTime: false,
  isCountingDown: null,
});

/** What building and sending do with the record of a machine: of the current one unless told. */
export interface JobSteps {
  recordOf(ext?: DeviceExtension): JobRecord | undefined;
  update(changes: Partial<JobRecord>, ext?: DeviceExtension): void;
  updateStepName(stepName: string): void;
  enterProcessing(ext?: DeviceExtension): void;
}

const JOB_STEPS: unknown[] = [PROCESSING_STEP_NAMES.UPLOAD, PROCESSING_STEP_NAMES.PROCESSING];
/** Its screens show a job that is on its way to the machine, or there. */
export const hasLeftPreview = ({ stepName }: Partial<JobRecord> = {}): boolean => JOB_STEPS.includes(stepName);
