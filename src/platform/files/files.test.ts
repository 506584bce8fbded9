// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { useMessageStore } from '../message-store';
import { exportFile } from './export-file';
import { parseObject, stringifyObject } from './map-json';
import { CancelOpenFile, openBrowserDialog } from './open-file-dialog';
import { PrefixedStorage } from './prefixed-storage';
import { base64ToFile, generatorUrlToFile } from './address-to-file';
import { fetchBlob } from './fetch-blob';
import { extname } from './file-names';
import { readFileToImage, readFileToJson } from './read-file';

describe('openBrowserDialog', () => {
  // The rejection depends on a timer of one second, which the tests move by hand.
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());
  // Looked up anew at each call, because the element is gone once a file is chosen.
  const input = () => document.getElementById('fileDialog') as HTMLInputElement;

  it('gives the chosen file', async () => {
    const choice = openBrowserDialog(['png', 'jpg']);
    expect(input().accept).toBe('.png,.jpg');
    const file = new File(['x'], 'a.png');
    // An input's file list can't be filled by plain assignment, so the property is defined over
    // it.
    Object.defineProperty(input(), 'files', { value: [file] });
    // Focus comes first, as in the test below, but here the choice follows before the second has
    // passed and must win.
    window.dispatchEvent(new Event('focus'));
    input().dispatchEvent(new Event('change'));
    await expect(choice).resolves.toBe(file);
    expect(input()).toBeNull();
  });

  it('rejects a second after it was closed without a choice', async () => {
    // The expectation is attached before the clock moves, so the rejection never goes unhandled.
    const choice = expect(openBrowserDialog(['png'])).rejects.toBeInstanceOf(CancelOpenFile);
    window.dispatchEvent(new Event('focus'));
    await vi.advanceTimersByTimeAsync(1000);
    await choice;
  });
});

it('loads no drawing that would never be done', async () => {
  // Each group uses the one before it ten times. Nine levels make 10^9 copies of the path out of a
  // very short text.
  const copies = (i: number) => `<g id="g${i}">${`<use href="#g${i - 1}"/>`.repeat(10)}</g>`;
  const groups = Array.from({ length: 9 }, (_, i) => copies(i + 1)).join('');
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><path id="g0" d="M0 0h9"/>${groups}</svg>`;
  await expect(readFileToImage(`data:image/svg+xml;base64,${btoa(drawing)}`)).rejects.toThrow('never be done');
});

it('waits for no address that has fallen silent', async () => {
  const invoke = vi.fn(async () => ({ status: 200, headers: {}, body: new Uint8Array(3) }));
  // An address of another origin goes through the host, so the client is stubbed and not fetch.
  // Its three bytes come back as the size.
  vi.stubGlobal('$rpcClient', { invoke });
  expect((await fetchBlob('https://elsewhere.example/a.png')).size).toBe(3);
  expect(invoke).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ timeout: 60_000 }));
  vi.unstubAllGlobals();
});

it('names a downloaded drawing by its type, whatever else the server says of it', async () => {
  // The part after ";" is cut off and "+xml" removed, which leaves 'image/svg' and the extension
  // "svg". The address has no extension to help.
  const blob = new Blob(['<svg/>'], { type: 'image/svg+xml; charset=utf-8' });
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => blob }));
  expect((await generatorUrlToFile('/drawing?id=1')).name).toBe('imageName.svg');
  vi.unstubAllGlobals();
});

it('keeps maps in JSON', async () => {
  // The inner map has the number 1 as its key, which must not come back as a string.
  const value = { layers: new Map([['a', new Map([[1, { b: 2 }]])]]), list: [1] };
  expect(parseObject(stringifyObject(value))).toEqual(value);
  await expect(readFileToJson(new Blob([stringifyObject(value)]))).resolves.toEqual(value);
});

it('reads data addresses and extensions', async () => {
  // The four characters decode to the three bytes 255, 0 and 1.
  const file = base64ToFile('data:image/png;base64,/wAB', 'a.png');
  expect([file.type, [...new Uint8Array(await file.arrayBuffer())]]).toEqual(['image/png', [255, 0, 1]]);
  // Only the first comma separates head and body, so the one in the path survives. "%20" becomes a
  // space, while the "%" before the quote stays.
  const svg = base64ToFile('data:image/svg+xml,<svg%20width="50%"><path d="M0,0 1,1"/></svg>', 'a.svg');
  expect(await svg.text()).toBe('<svg width="50%"><path d="M0,0 1,1"/></svg>');
  // Only the last dot counts, and neither one in a folder's name nor one that begins the file
  // name.
  expect(['/a.b/c.tar.gz', '/a.b/c', '.profile'].map(extname)).toEqual(['.gz', '', '']);
});

it('stores values under upper-case names', () => {
  const store = new PrefixedStorage('my_');
  store.set('a', 1);
  // Written past the store to get text that can't be parsed: reading it gives the fallback 2. A
  // missing value without a fallback gives null.
  localStorage.setItem('MY_B', 'not json');
  expect([localStorage.getItem('MY_A'), store.get('a'), store.get('b', 2), store.get('c')]).toEqual(['1', 1, 2, null]);
});

it('says when an export fails, unless the user has closed the dialog', async () => {
  setActivePinia(createPinia());
  const said = () => Object.values(useMessageStore().list).map(({ contentI18nKey }) => contentI18nKey);
  // The bare string is what counts as cancelling; an Error is reported, as the next call shows.
  await exportFile(() => Promise.reject('CANCEL'));
  expect(said()).toEqual([]);
  await exportFile(() => Promise.reject(new Error('The file could not be written.')));
  expect(said()).toEqual(['device.setting.export_fail']);
});
