import type { Feature } from '@/project/feature';
import { aiTools } from './ai/feature';
import { synchronisation } from './sync/feature';

/** What needs the online services: projects in My Space, and pictures made by them. */
export const cloud: Feature = {
  parts: [synchronisation, aiTools()],
};
