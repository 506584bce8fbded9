// Bundles what runs in Node.js, and the scripts that come first in each page.
import { copyFileSync, existsSync, symlinkSync } from 'node:fs';
import { join, sep } from 'node:path';
import { firstScripts, nodePrograms } from './entries.mjs';
import { dist, root } from './folders.mjs';

/** A build outside the source tree finds its packages all the same. */
const linkPackages = () => {
  const link = join(dist, 'node_modules');
  if (!dist.startsWith(root + sep) && !existsSync(link)) symlinkSync(join(root, 'node_modules'), link, 'junction');
};

export async function buildNode() {
  linkPackages();
  const { build } = await import('esbuild');
  const shared = {
    absWorkingDir: root,
    bundle: true,
    target: 'es2022',
    logLevel: 'warning',
    sourcemap: true,
    alias: { '@': './src' },
  };
  await Promise.all([
    build({
      ...shared,
      entryPoints: nodePrograms,
      outdir: dist,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      splitting: true,
      chunkNames: 'host/part-[hash]',
      // These bring native code or files of their own.
      external: ['sharp', 'clipper2-wasm', 'svgo', 'serialport', 'usb', 'zxing-wasm'],
      banner: {
        js: "import { createRequire as createRequireOfNode } from 'node:module'; const require = createRequireOfNode(import.meta.url);",
      },
    }),
    build({ ...shared, entryPoints: firstScripts, outdir: dist, format: 'iife', minify: true }),
  ]);
  copyFileSync(join(root, 'src/compute/package.json'), join(dist, 'resources/@qarro/kvx_cpp_module/package.json'));
}
