// A package of 500 MB: fetched, checked and installed, beside the usual command line tools. Meanwhile the host stays small
// and answers other pages at once.
import { execFile } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import {
  createReadStream,
  createWriteStream,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { build } from '../scripts/build.mjs';
import { openTestHelpers } from '../scripts/test-helpers.mjs';

const SIZE = 500;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
const file = join(folder, 'Big-V1.0.0.ext');

/** Random, as models and pictures are to whoever packs them. */
const makePackage = async helpers => {
  const { zip } = await helpers.load('/src/host/files/archives.ts');
  const source = join(folder, 'source');
  mkdirSync(source);
  writeFileSync(join(source, 'index.js'), '');
  writeFileSync(join(source, 'package.json'), '{}');
  const part = randomBytes(1 << 20);
  await pipeline(
    (function* () {
      for (let index = 0; index < SIZE; index++) yield part;
    })(),
    createWriteStream(join(source, 'model.bin')),
  );
  await zip([{ path: source, name: '' }], file, 1);
  const hash = createHash('md5');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
};

const residentMegabytes = pid => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))[1]) / 1024;

const run = promisify(execFile);
const byTools = async url => {
  const target = join(folder, 'tools');
  mkdirSync(target);
  const began = performance.now();
  await run('curl', ['-s', '-o', join(target, 'package.zip'), url]);
  await run('md5sum', [join(target, 'package.zip')]);
  await run('unzip', ['-q', join(target, 'package.zip'), '-d', join(target, 'unpacked')]);
  await run('sync', ['-f', target]);
  return performance.now() - began;
};

await build();
const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const md5 = await makePackage(helpers);
const server = createServer((_, response) => {
  response.writeHead(200, { 'content-length': statSync(file).size });
  createReadStream(file).pipe(response);
});
await new Promise(done => server.listen(0, '127.0.0.1', done));
const url = `http://127.0.0.1:${server.address().port}/Big-V1.0.0.ext`;
const app = await App.start();
try {
  await app.launched();
  const [bar, home] = [await app.view('common'), await app.view('home')];
  await new Promise(done => setTimeout(done, 5000));
  const before = residentMegabytes(app.host.pid);
  let most = before;
  const sampling = setInterval(() => (most = Math.max(most, residentMegabytes(app.host.pid))), 100);

  // Another page goes on asking.
  const asking = home.evaluate(async () => {
    const times = [];
    while (!localStorage.getItem('benchDone')) {
      const began = performance.now();
      await HxApi.fileHelper.realPath('/');
      times.push(performance.now() - began);
      await new Promise(done => setTimeout(done, 20));
    }
    return times.sort((a, b) => a - b);
  });
  const began = performance.now();
  await bar.evaluate(
    async (address, digest) => {
      const { deviceService } = HxApi;
      const filePath = await deviceService.downloadExt({ url: address, md5: digest, name: 'Big-V1.0.0.ext' });
      await deviceService.updateExt({ filePath, extId: 'Big' });
      localStorage.setItem('benchDone', 'yes');
    },
    url,
    md5,
  );
  const time = performance.now() - began;
  const answers = await asking;
  clearInterval(sampling);
  const reference = await byTools(url);
  const at = share => Math.round(answers[Math.floor((answers.length - 1) * share)]);
  console.log(
    `A package of ${SIZE} MB installed: ${Math.round(time)} ms; curl, md5sum and unzip: ${Math.round(reference)} ms; ratio ${(time / reference).toFixed(2)}`,
  );
  console.log(`The host meanwhile: ${Math.round(most)} MB at most, ${Math.round(before)} MB before (at most 200)`);
  console.log(
    `Answers to another page: ${at(0.5)} ms, ${at(0.99)} ms for the slowest in a hundred, ${at(1)} ms at most (at most 50)`,
  );
} finally {
  await app.close();
  await helpers.close();
  server.close();
  rmSync(folder, { recursive: true, force: true });
}
