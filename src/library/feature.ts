import type { Feature } from '@/project/feature';
import { batchDesigns } from './batch/feature';
import { materials } from './materials/feature';
import { mockups } from './mockup/feature';
import { operationRecord } from './operation-record/feature';
import { shapes } from './shapes/feature';
import { extraTools } from './tools/feature';

/** What designs are made from, and what is made of one. */
export const library: Feature = {
  parts: [materials, extraTools, batchDesigns, shapes, mockups, operationRecord],
};
