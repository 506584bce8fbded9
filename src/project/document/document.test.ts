// @vitest-environment happy-dom
import '../testing/fake-host';
import { describe, expect, it } from 'vitest';
import { parseObject } from '@/platform/files/map-json';
import type { DeviceExtension } from '../device-extension';
import { neighbours } from '../neighbours';
import { getDeviceData } from './build';
import { checkCanvases } from './check-canvases';
import { differs } from './differs';
import { encodeDocument } from './encode';
import type { ProjectDocument } from './project-document';
import { forgetDocument, noteDocument, opened } from './opened-document';

const document = (more: Partial<ProjectDocument> = {}): ProjectDocument => ({
  canvasId: 'c',
  canvas: [],
  extId: '',
  version: '2.0.0',
  created: 5,
  modify: 9,
  ua: 'here',
  meta: [],
  device: { id: '', power: 0, materialList: [], materialTypeList: [] },
  minRequiredVersion: '',
  ...more,
});

describe('comparing documents', () => {
  it.each([
    ['a hair’s breadth', { x: 1 }, { x: 1.00005 }, false],
    ['a visible move', { x: 1 }, { x: 1.0002 }, true],
    ['other pictures', { base64: 'a' }, { base64: 'b' }, true],
    ['other paths', { dPath: 'M0 0' }, { dPath: 'M1 0' }, true],
    ['the program’s own notes', { version: '1', cover: 'a', sourceId: 1 }, { version: '2', groupTag: 'g-1' }, false],
    ['absent and missing members', { a: undefined }, {}, false],
    [
      'the order of maps',
      new Map([
        ['a', 1],
        ['b', 2],
      ]),
      new Map([
        ['b', 2],
        ['a', 1],
      ]),
      false,
    ],
    ['the values of maps', new Map([['a', 1]]), new Map([['a', 2]]), true],
    ['the order of lists', [1, 2], [2, 1], true],
  ])('%s', (_what, one, other, expected) => expect(differs(one, other)).toBe(expected));
});

describe('a document', () => {
  it('is the same text whether it is written at once or piece by piece', async () => {
    const tricky = { id: 'a', type: 'TEXT', text: '"displays":[] "canvas":[] „ß 🧵', base64: '"🧵'.repeat(400_000) };
    const layerData = { '#000000': { name: '', order: 1, visible: true, displays: [] } };
    const canvas = ['c', 'd'].map(id => ({ id, title: id, layerData, groupData: {}, displays: [tricky, tricky] }));
    canvas.push({ ...canvas[0], extendInfo: { version: '1' } } as never);
    const device = { ...document().device, data: new Map([['c', { displays: new Map([['a', {}]]) }]]) };
    const given = document({ canvas, device });
    const parts: BlobPart[] = [];
    for await (const part of encodeDocument(given)) parts.push(part as Uint8Array<ArrayBuffer>);
    expect(parts.length).toBeGreaterThan(3);
    expect(parseObject(await new Blob(parts).text())).toEqual(given);
  });

  it('shows the elements of a canvas that has them in no list', () => {
    const element = { id: 'a', type: 'RECT' };
    const tables = [element, { 0: element, 1: 'none' }, new Map([['a', element]]), 'none'];
    const shown = tables.map(displays => checkCanvases(document({ canvas: [{ id: 'c', displays } as never] })));
    expect(shown.map(({ canvas }) => canvas[0].displays)).toEqual([[element], [element], [element], []]);
  });

  it('remembers who has written it until the view has saved', () => {
    forgetDocument();
    noteDocument(document({ meta: [{ date: 1 }] }));
    expect(opened.created).toBe(5);
    expect(opened.meta).toEqual([{ date: 1 }, { version: '2.0.0', date: 9, ua: 'here' }]);
    opened.hasSaved = true;
    noteDocument(document({ created: 7 }));
    expect(opened.created).toBe(5);
    forgetDocument();
  });

  it('takes only what its elements use of the machine’s parameters', () => {
    const element = (type: string) => ({ data: { CUT: { materialType: type } } });
    const displays = new Map([
      ['a', element('own')],
      ['mask', element('own')],
      ['gone', element('other')],
    ]);
    const mode = { mode: 'LASER', data: { LASER: { material: 3 } } };
    const data = new Map([
      ['c', { ...mode, displays }],
      ['deleted', { ...mode, displays: new Map(displays) }],
    ]);
    neighbours.materials = { localMaterial: [{ id: 3 }, { id: 4 }] };
    const canvas = { id: 'c', title: '', layerData: {}, groupData: {}, displays: [{ id: 'a', mask: { id: 'mask' } }] };
    const ext = { id: 'F1', deviceInfo: { power: 0 }, config: { defaultPower: 20 } } as DeviceExtension;
    const block = getDeviceData(ext, { projectData: data } as never, [canvas], [{ id: 'own' }, { id: 'other' }]);
    expect([...block.data!.keys()]).toEqual(['c']);
    expect([...block.data!.get('c')!.displays!.keys()]).toEqual(['a', 'mask']);
    expect(block).toMatchObject({ power: 20, materialList: [{ id: 3 }], materialTypeList: [{ id: 'own' }] });
  });
});
