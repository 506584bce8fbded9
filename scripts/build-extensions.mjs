// Builds the packages of machine models that the application brings: each folder of `extensions/` with an `index.ts`.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { doneAnimation } from './draw-animation.mjs';
import { readSource } from './read-source.mjs';

const COVER_SIZE = 256;

/** One script is all that a page loads, so the styles go into it. */
const stylesInside = {
  name: 'styles-inside',
  enforce: 'post',
  generateBundle(_, bundle) {
    const styles = Object.values(bundle).filter(({ fileName }) => fileName.endsWith('.css'));
    const text = styles.map(({ source }) => source).join('\n');
    for (const { fileName } of styles) delete bundle[fileName];
    const entry = Object.values(bundle).find(chunk => chunk.isEntry);
    if (!text || !entry) return;
    const style = `Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(text)} })`;
    entry.code += `\ndocument.head.append(${style});\n`;
  },
};

export const buildExtensions = async ({ root, dist }) => {
  // No package is imported above: this file is read before a fresh checkout has installed any.
  const { build } = await import('vite');
  const { default: vue } = await import('@vitejs/plugin-vue');
  const { default: sharp } = await import('sharp');
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const source = join(root, 'extensions');
  const target = join(dist, 'resources/@qarro/extension');
  rmSync(target, { recursive: true, force: true });
  const names = readdirSync(source).filter(name => existsSync(join(source, name, 'index.ts')));
  const content = createHash('sha1');
  const { deviceModels } = await readSource(join(root, 'src/protocol/device-models.ts'));
  for (const name of names) {
    const { extId } = JSON.parse(readFileSync(join(source, name, 'package.json'), 'utf8'));
    if (!deviceModels.some(model => model.extId === extId))
      throw new Error(
        `No model in src/protocol/device-models.ts has the package “${extId}”: no machine would be found.`,
      );
    const outDir = join(target, 'dist', extId);
    await build({
      root: source,
      configFile: false,
      logLevel: 'error',
      publicDir: existsSync(join(source, name, 'public')) && join(source, name, 'public'),
      plugins: [vue(), stylesInside],
      resolve: { alias: { '@': join(root, 'src') } },
      define: { EXTENSION_VERSION: JSON.stringify(version), 'process.env.NODE_ENV': '"production"' },
      build: {
        outDir,
        target: 'es2022',
        reportCompressedSize: false,
        minify: false,
        cssCodeSplit: false,
        lib: { entry: join(source, name, 'index.ts'), formats: ['es'], fileName: () => 'index.js' },
        // The page shares its own with them.
        rollupOptions: { external: ['vue'] },
      },
    });
    content.update(readFileSync(join(outDir, 'index.js')));
    mkdirSync(join(outDir, 'assets'), { recursive: true });
    await sharp(join(source, name, 'cover.svg'), { density: (72 * COVER_SIZE) / 48 })
      .resize(COVER_SIZE)
      .png()
      .toFile(join(outDir, 'assets/cover.png'));
    writeFileSync(join(outDir, 'assets/done.svga'), doneAnimation());
    writeFileSync(
      join(outDir, 'package.json'),
      JSON.stringify({ name: extId, version, type: 'module', main: 'index.js' }),
    );
  }
  // Another set replaces the user's copy of this one, also while the application's version stays.
  const set = `${version}+${content.digest('hex').slice(0, 8)}`;
  writeFileSync(join(target, 'package.json'), JSON.stringify({ version: set }));
  // All models, also those whose packages come from the service.
  writeFileSync(join(target, 'ext.json'), JSON.stringify(deviceModels));
};
