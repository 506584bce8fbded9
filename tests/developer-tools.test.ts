import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

let app: App;

beforeAll(async () => {
  app = await App.start();
  await app.launched();
});
afterAll(() => app?.close());

const filterTab = (log: string, enable: boolean) => ({
  id: log,
  label: log,
  filters: [{ log, tags: ['CASE'] }],
  enable,
});

it('names the tabs among the processes', { timeout: 200_000 }, async () => {
  await Maker.begin(app);
  const maker = await Maker.begin(app);
  await maker.keys('Control+Shift+KeyI');
  const list = await app.view('process-manager');
  const tabs = () =>
    list.evaluate(() =>
      document.body.innerText
        .match(/标签页 #\d/g)
        ?.sort()
        .join(),
    );
  await waitFor(async () => (await tabs()) === '标签页 #1,标签页 #2', 'both tabs', 60_000);
});

// What the filter leaves out isn't in the output either, which tells the driver of new tabs: so it comes last.
it('keeps the same lines of the host and of all pages', { timeout: 200_000 }, async () => {
  const [home, bar] = [await app.view('home'), await app.view('common')];
  await home.evaluate(
    data => localStorage.setItem('kvx-filter-log-store', data),
    JSON.stringify({ tabs: [filterTab('Other', false), filterTab('Wanted', true)], persist: true, enable: true }),
  );
  await waitFor(() => bar.evaluate(() => Boolean(document.querySelector('#logFilterButton i'))), 'the filter’s button');
  const write = (mark: string) =>
    home.evaluate(text => {
      HxApi.logger.emit('info', `${text} page`);
      ($rpcClient as any).sendSync('redirectWebViewUrl', { name: `${text} host`, url: '/pages/home/' });
    }, mark);
  // The filter reaches the pages a moment later.
  await waitFor(async () => {
    const before = app.output.length;
    await write('Probe');
    await write('Wanted');
    await new Promise(done => setTimeout(done, 200));
    return !app.output.slice(before).includes('Probe');
  }, 'the filter');
  const before = app.output.length;
  for (const mark of ['wanted', 'Other', 'Wanted']) await write(mark);
  await waitFor(() => app.output.slice(before).includes('Wanted host'), 'the wanted line');
  const marks = app.output.slice(before).match(/(wanted|other) (page|host)/gi);
  expect(new Set(marks)).toEqual(new Set(['Wanted page', 'Wanted host']));
});
