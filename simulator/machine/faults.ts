/** What can go wrong with a machine; each may change at any time. */
export interface Faults {
  /** Hears everything and says nothing. */
  silent: boolean;
  /** Milliseconds before each answer. */
  delay: number;
  /** Answers end in the middle. */
  cutOff: boolean;
  /** Answers with something else. */
  wrong: boolean;
  /** Every n-th "ok" gets lost; 0 for none. */
  lostOk: number;
  /** Frames carry a wrong checksum. */
  badChecksum: boolean;
}

export const noFaults: Faults = { silent: false, delay: 0, cutOff: false, wrong: false, lostOk: 0, badChecksum: false };

/** Sends an answer as well as the faults let it. */
export const sendWith = (faults: Faults, answer: Buffer, send: (bytes: Buffer) => void): void => {
  if (faults.silent) return;
  const text = faults.wrong ? Buffer.from('¿que?\n') : answer;
  const bytes = faults.cutOff ? text.subarray(0, text.length >> 1) : text;
  if (faults.delay > 0) setTimeout(() => faults.silent || send(bytes), faults.delay);
  else send(bytes);
};
