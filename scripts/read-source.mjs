import { resolve } from 'node:path';

const sources = resolve(import.meta.dirname, '../src');

/** What a source file without side effects exports, for scripts that need its tables. */
export const readSource = async file => {
  const { build } = await import('esbuild');
  const { outputFiles } = await build({
    entryPoints: [file],
    bundle: true,
    write: false,
    format: 'esm',
    alias: { '@': sources },
    logLevel: 'warning',
  });
  const code = Buffer.from(outputFiles[0].contents).toString('base64');
  return import(`data:text/javascript;base64,${code}`);
};
