// Takes a picture of the running application: `node scripts/screenshot.mjs [--file F] [--script S] [--size 1440x900] OUT.png`.
// The script S is a module whose default export is called with `{ app, page, maker(), view(name), projects(), openProject() }`.
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { openTestHelpers } from './test-helpers.mjs';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { file: { type: 'string' }, script: { type: 'string' }, size: { type: 'string', default: '1440x900' } },
});
const [out] = positionals;
if (!out) {
  console.error('Name the picture: node scripts/screenshot.mjs [--file F] [--script S] [--size 1440x900] OUT.png');
  process.exit(1);
}

await build({ keepGoing: true });

const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const { Maker } = await helpers.load('/tests/helpers/maker.ts');

const app = await App.start({ args: values.file ? [resolve(values.file)] : [] });
try {
  const [width, height] = values.size.split('x').map(Number);
  await app.launched();
  await app.resize(width, height);
  if (values.script) {
    const { default: steps } = await import(pathToFileURL(resolve(values.script)).href);
    await steps({
      app,
      // It connects anew when a page has hung.
      get page() {
        return app.page;
      },
      maker: () => Maker.begin(app),
      view: name => app.view(name),
      projects: () => app.projects(),
      openProject: () => app.openProject(),
    });
  }
  await new Promise(done => setTimeout(done, 500));
  await app.page.screenshot({ path: out });
} finally {
  await app.close();
  await helpers.close();
}
