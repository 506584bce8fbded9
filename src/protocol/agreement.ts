/** Whoever has accepted an earlier one is asked again. */
export const AGREEMENT_VERSION = '1.1.0';
