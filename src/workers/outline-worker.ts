import { serveWorker } from '@/pages/shared/workers/worker-shell';
import { genVectorCloseSvg, genVectorZeroOffsetPath, getRemoveSmallAreaSvg, getUniteResult } from './outline';

serveWorker({ genVectorZeroOffsetPath, getRemoveSmallAreaSvg, genVectorCloseSvg, getUniteResult });
