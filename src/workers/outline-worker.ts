/*
 * Lets a page call the four outline functions by name, off its own thread.
 */
import { genVectorCloseSvg, genVectorZeroOffsetPath, getRemoveSmallAreaSvg, getUniteResult } from './outline';
import { serveWorker } from './worker-shell';

serveWorker({ genVectorZeroOffsetPath, getRemoveSmallAreaSvg, genVectorCloseSvg, getUniteResult });
