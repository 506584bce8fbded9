import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
/** Several builds of one source tree can stand side by side. */
export const dist = resolve(process.env.LOOMWORK_DIST ?? join(root, 'dist'));
