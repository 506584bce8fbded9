import { join, resolve } from 'node:path';
import puppeteer, { type Page } from 'puppeteer-core';
import { createServer } from 'vite';
import { findBrowser } from '@/host/shell/find-browser';

export interface ModulePage {
  page: Page;
  close(): Promise<void>;
}

/** A bare page of the browser that runs one module of the sources, for what needs real pictures, drawing or workers. */
export async function openModulePage(module: string): Promise<ModulePage> {
  const root = resolve('.');
  const server = await createServer({
    root,
    configFile: false,
    logLevel: 'error',
    // All packages are prepared before the page asks for the first: a later find would take away what it has loaded.
    cacheDir: join(root, 'node_modules/.module-page', module.replaceAll('/', '-')),
    optimizeDeps: { entries: [module, 'src/workers/**/*.ts', '!**/*.test.ts'] },
    resolve: { alias: { '@': join(root, 'src') } },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    worker: { format: 'es' },
    plugins: [
      {
        name: 'module-page',
        configureServer: ({ middlewares }) =>
          void middlewares.use('/page', (_request, response) => {
            response.setHeader('Content-Type', 'text/html');
            response.end(`<!doctype html><title>Test</title><script type="module" src="/${module}"></script>`);
          }),
      },
    ],
  });
  await server.listen();
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  const page = await browser.newPage();
  const { port } = server.httpServer!.address() as { port: number };
  await page.goto(`http://127.0.0.1:${port}/page`, { timeout: 120_000 });
  await page.waitForFunction('window.isReady', { timeout: 60_000 });
  return {
    page,
    async close() {
      await browser.close();
      await server.close();
    },
  };
}
