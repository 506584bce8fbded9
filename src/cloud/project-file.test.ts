// @vitest-environment happy-dom
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { files } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { startOnline } from '@/cloud/testing/online';
import { stringifyObject } from '@/platform/files/map-json';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { findStored, forgetProject, storeText } from '@/recovery/stored-resources';
import { ServiceFailure } from '../../simulator/services/server';
import { readProjectFile, UNREADABLE_FILE, uploadProjectFile } from './project-file';
import { sendFiles } from './sync/send-resources';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
  await openEditor();
  online.signIn();
});
afterAll(() => online.stop());
beforeEach(() => {
  files.clear();
  online.simulator.faults.clear();
  online.cloud.projects.clear();
});

const long = (sign: string) => btoa(sign.repeat(20_000));
const parameters = { mode: 'LASER_PLANE', data: { speed: 7 }, displays: new Map([['a', { power: 3 }]]) };
const plan = {
  canvasId: 'c1',
  canvas: [
    {
      id: 'c1',
      title: 'Front',
      layerData: {},
      groupData: {},
      extendInfo: { version: '1' },
      displays: [
        rectangle('a'),
        rectangle('p', { type: 'BITMAP', base64: `data:image/webp;base64,${long('p')}` }),
        rectangle('ink', {
          type: 'BITMAP',
          base64: 'data:image/png;base64,QUJD',
          extraChannels: { id: 'x', white: [1, 2] },
        }),
        rectangle('path', { type: 'PATH', dPath: `M0 0${'L5 5'.repeat(5000)}` }),
      ],
      batchData: {
        varList: [{ id: 'v' }],
        importData: { table: { data: [{ resourceId: 'r1', sourceData: { svg: `<svg>${long('s')}</svg>` } }] } },
      },
    },
  ],
  extId: 'F1',
  version: '2.5.0',
  created: 5,
  later: { kept: true },
  cover:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABAQAAAAA3bvkkAAAACklEQVR42mNgAAAAAgAB5Sfe/AAAAABJRU5ErkJggg==',
  device: { id: 'F1', power: 10, data: new Map([['c1', parameters]]), materialList: [{ id: 3 }], materialTypeList: [] },
};
const file = new File([stringifyObject(plan)], 'Plan.kvx');

it('gives back as a file what was uploaded from one: pictures, paths, ink, tables and parameters', async () => {
  await uploadProjectFile(file, online.ann);
  const [stored] = [...online.cloud.projects.values()];
  expect(stored.project).toMatchObject({ name: 'Plan', coverImage: expect.stringMatching(/^http/) });
  const text = JSON.stringify(stored);
  expect(text.length).toBeLessThan(10_000);
  expect(text).not.toContain(`"${stored.project.id}/`);
  expect([...files.keys()].filter(name => name.endsWith('.akvx'))).toEqual([]);
  // Nor in the memory of a page that is open all day.
  expect(['p', 'path', 'r1'].filter(id => findStored(id))).toEqual([]);

  const again = JSON.parse(await readProjectFile(stored.cloudProjectId, online.ann));
  const { canvas, extId, device, created, later, cover } = JSON.parse(stringifyObject(plan));
  expect(again).toMatchObject({ canvas, extId, device, created, later, cover });
});

it('keeps the pictures of two versions apart that are uploaded at once', async () => {
  const versions = ['first', 'second'];
  for (const id of versions) await storeText(id, 'p', `data:image/png;base64,${long(id)}`, 'base64').reference;
  const send = (id: string) => sendFiles([{ id: 'p', file: `${id}/p.akvx` }], { account: online.ann });
  const [first, second] = [await send('first'), await send('second')];
  expect(second['second/p.akvx'].hash).not.toBe(first['first/p.akvx'].hash);
  versions.forEach(forgetProject);
});

it('fetches nothing from addresses that a stranger has written into a file', async () => {
  const heard: string[] = [];
  const neighbour = createServer(({ url }, response) => {
    heard.push(url!);
    response.setHeader('Access-Control-Allow-Origin', '*').end('{"base64":"the router’s password","dPath":"too"}');
  });
  await new Promise<void>(done => void neighbour.listen(0, '127.0.0.1', done));
  const address = `http://127.0.0.1:${(neighbour.address() as AddressInfo).port}`;
  const gift = structuredClone(plan);
  gift.canvas[0].displays.push(
    rectangle('x', { type: 'BITMAP', base64: `${address}/picture`, extraChannels: `${address}/ink` as never }),
    rectangle('y', { type: 'PATH', dPath: `${address}/path` }),
  );
  try {
    await uploadProjectFile(new File([stringifyObject(gift)], 'Gift.kvx'), online.ann);
    const text = await readProjectFile([...online.cloud.projects.keys()][0], online.ann);
    expect(JSON.parse(text).canvas[0].displays).toMatchObject(gift.canvas[0].displays);
    expect(heard).toEqual([]);
  } finally {
    neighbour.close();
  }
});

it('writes no file with a part that can not be had', async () => {
  await uploadProjectFile(file, online.ann);
  const [stored] = [...online.cloud.projects.keys()];
  online.simulator.faults.add({ family: 'storage', name: 'failing', every: 3 });
  await expect(readProjectFile(stored, online.ann)).rejects.toThrow();
});

it('makes one project of a file, with pictures of its own, though an answer gets lost', async () => {
  const sent = online.simulator.requests.length;
  online.simulator.faults.add({ family: 'cloud', name: 'lost', times: 1 });
  await uploadProjectFile(file, online.ann);
  expect(online.cloud.projects.size).toBe(1);
  const pictures = online.simulator.requests.slice(sent).filter(({ path }) => /\/p_\d+/.test(path));
  expect(JSON.stringify([...online.cloud.projects.values()])).toContain(pictures.at(-1)!.path);
  expect(new Set(pictures.map(({ path }) => path)).size).toBe(2);
});

it('sends a file again that has never arrived', async () => {
  const path = '/kvx-cloud/v1/front/project';
  const missing = () => {
    throw new ServiceFailure(90001, 'no such project');
  };
  online.simulator.on('DELETE', path, missing);
  online.simulator.faults.add({ family: 'cloud', name: 'failing', path, times: 1 });
  await uploadProjectFile(file, online.ann);
  expect(online.cloud.projects.size).toBe(1);
});

it('sends no file that is no project', async () => {
  const other = new File(['{"a":1}'], 'a.kvx');
  await expect(uploadProjectFile(other, online.ann)).rejects.toMatchObject({ code: UNREADABLE_FILE });
  expect(online.cloud.projects.size).toBe(0);
});
