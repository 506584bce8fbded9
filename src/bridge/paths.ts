import { createPathRules } from '@/protocol/paths';
import { environment } from './transport';

export const isWindows = environment.platform === 'win32';
export const path = createPathRules(isWindows);

/** The absolute form of a path that is relative to the data folder. */
export const dataPath = (relative: string): string => path.resolveBelow(environment.appDataPath, relative);

export const absolute = (given: string, isAbsolute: boolean): string => (isAbsolute ? given : dataPath(given));
