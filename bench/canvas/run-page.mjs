// Bundles a page of its own for a measurement and calls its `window.measure` in a browser.
import { createReadStream, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { extname, join, resolve } from 'node:path';
import puppeteer from 'puppeteer-core';
import { build } from 'vite';
import { build as bundle } from 'esbuild';

const root = resolve(import.meta.dirname, '../..');
const types = { '.html': 'text/html', '.js': 'text/javascript', '.wasm': 'application/wasm', '.css': 'text/css' };

/**
 * Node can't import the TypeScript with its `@` paths as it stands, so it is bundled into one
 * module in the temporary folder first.
 */
const findBrowser = async folder => {
  const outfile = join(folder, 'find-browser.mjs');
  await bundle({
    entryPoints: [join(root, 'src/host/shell/find-browser.ts')],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    alias: { '@': join(root, 'src') },
  });
  return (await import(outfile)).findBrowser();
};

/**
 * The entry does nothing but import the script by its full path. The project's own Vite settings
 * are left out, so whatever a page needs, such as the `@` alias, has to be given here.
 */
const buildPage = async (script, folder) => {
  const source = join(folder, 'source');
  const html = `<!doctype html><body style="margin: 0"><script type="module" src="/main.ts"></script>`;
  mkdirSync(source);
  writeFileSync(join(source, 'index.html'), html);
  writeFileSync(join(source, 'main.ts'), `import ${JSON.stringify(resolve(root, script))};`);
  await build({
    root: source,
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': join(root, 'src') } },
    worker: { format: 'es' },
    build: { outDir: join(folder, 'page'), target: 'es2022', chunkSizeWarningLimit: 1e5, reportCompressedSize: false },
  });
  return join(folder, 'page');
};

/** A process and all that it has started. */
const familyOf = pid => {
  try {
    // An empty list would split into one empty string, which `filter` drops.
    const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').trim().split(' ').filter(Boolean);
    return [pid, ...children.flatMap(familyOf)];
  } catch {
    // The process has ended, or the system has no `/proc`; it then counts as no family.
    return [];
  }
};
/** Megabytes that the processes hold, or have held at most. */
const memoryOf = (family, field) =>
  family.reduce((sum, pid) => {
    const status = existsSync(`/proc/${pid}/status`) ? readFileSync(`/proc/${pid}/status`, 'utf8') : '';
    // The system gives kilobytes: "VmRSS: 204800 kB" becomes 200. A missing file or field counts
    // as 0.
    return sum + Number(new RegExp(`${field}:\\s+(\\d+)`).exec(status)?.[1] ?? 0) / 1024;
  }, 0);
/**
 * Writing 5 sets a process's peak, `VmHWM`, back to what it holds now.
 */
const forgetPeak = pid => existsSync(`/proc/${pid}/clear_refs`) && writeFileSync(`/proc/${pid}/clear_refs`, '5');

/**
 * `args` are handed to the page's `measure`, `files` lie beside it. Gives its answer, or fails after `timeout` milliseconds. On request the
 * answer's `memory` tells the megabytes that the browser took for it at most.
 */
export const runPage = async (script, { timeout = 60_000, args = [], files = {}, withMemory = false } = {}) => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
  let browser;
  let server;
  let timer;
  try {
    const page = await buildPage(script, folder);
    // Only after the build, which makes the folder they go into.
    for (const [name, text] of Object.entries(files)) writeFileSync(join(page, name), text);
    server = createServer(({ url }, response) => {
      // Takes the path alone, so a query after the name doesn't hide the file.
      const name = url === '/' ? '/index.html' : new URL(url, 'http://localhost').pathname;
      response.setHeader('content-type', types[extname(name)] ?? 'application/octet-stream');
      createReadStream(join(page, name))
        .on('error', () => response.writeHead(404).end())
        .pipe(response);
    }).listen(0, '127.0.0.1');
    // Draws in software, so no graphics card is needed. Chrome won't start as root with its
    // sandbox, hence the exception. The protocol waits 10 s longer than `timeout`, so that our own
    // message comes first.
    browser = await puppeteer.launch({
      executablePath: await findBrowser(folder),
      headless: true,
      protocolTimeout: timeout + 10_000,
      args: [
        '--use-angle=swiftshader',
        '--enable-unsafe-swiftshader',
        '--ignore-gpu-blocklist',
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ],
    });
    const tab = await browser.newPage();
    // Only ever fails, by time or by an error in the page. It is set up before the page opens, so
    // errors while loading count as well.
    const failed = new Promise((_, fail) => {
      timer = setTimeout(() => fail(new Error(`${script} took longer than ${timeout / 1000} s`)), timeout);
      tab.on('pageerror', fail);
    });
    const answer = async () => {
      // The server listens on port 0, which lets the system choose a free one, so the number is
      // asked for here.
      await tab.goto(`http://127.0.0.1:${server.address().port}/`);
      const measure = () => tab.evaluate((...given) => window.measure(...given), ...args);
      if (!withMemory) return measure();
      const { pid } = browser.process();
      // The order matters: peaks are reset, the present use is read, and then the page works. The
      // family is listed again afterwards, as new processes may have joined. 300 MB before and a
      // peak of 500 give 200.
      familyOf(pid).forEach(forgetPeak);
      const before = memoryOf(familyOf(pid), 'VmRSS');
      return { ...(await measure()), memory: memoryOf(familyOf(pid), 'VmHWM') - before };
    };
    return await Promise.race([answer(), failed]);
  } finally {
    // A timer left running would keep Node alive until it fires. The question marks below cover a
    // failure before the browser or server existed.
    clearTimeout(timer);
    await browser?.close();
    server?.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }
};
