import downloadFailedPng from './download-failed.svg';
import downloadSuccessPng from './download-success.svg';
import updatingGif from './updating.svg';

/** Pictures that pages and device extensions share. The names are those that extensions know. */
export const commonResource = { updatingGif, downloadSuccessPng, downloadFailedPng };
