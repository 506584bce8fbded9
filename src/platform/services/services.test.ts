// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { createCloudProject, fetchCloudFileInfo } from '@/cloud/cloud-projects';
import { cancelServiceRequest, sendServiceRequest } from '@/host/online/service-requests';
import { Reply, ServiceFailure, ServiceSimulator } from '../../../simulator/services/server';
import { checkUpdate } from '../check-update';
import { getKVXConfig } from './application-config';
import { getMakingFiles, getUserSubscription } from './community';
import { getDomain, getKVXStorage, setClientLang, setLocalUToken } from './environment';
import { updateCutoutInfo } from './image-tasks';
import { getUpdateKvxMaterialPara, getUserCustomMaterials } from './materials-service';
import { gzipJson } from './gzip-json';
import { request, requestOnce, serviceClient } from './request';
import { reportDeviceInfo } from './user-service';

/**
 * One simulator serves the whole file. Between tests neither its routes nor its packages nor its
 * request log are reset, so a test that expects no requests empties the log first.
 */
const simulator = new ServiceSimulator();
const sent: [string, any][] = [];
const account = { uid: 'ann', token: 'token' };

beforeAll(async () => {
  await simulator.listen();
  const handlers: Record<string, (payload: any) => unknown> = {
    serviceRequest: sendServiceRequest,
    cancelServiceRequest,
  };
  // These globals have to be in place before a test first reaches a service: getServiceSettings
  // asks sendSync once and keeps the answer for the life of the module.
  Object.assign(window, {
    $rpcClient: {
      // Setting `dev` to undefined after the spread takes that environment away, which the
      // checkUpdate test with testEnv `dev` relies on. The storage names differ, so that a test
      // can tell which one was picked.
      sendSync: () => ({
        ...simulator.settings,
        environments: { ...simulator.settings.environments, dev: undefined },
        storage: { us: 'storage-us', cn: 'storage-cn', test_us: 'storage-test-us' },
      }),
      // Messages go straight to the host's own functions by their type, so a request passes
      // through the page's and the host's code in one process. A type without a handler rejects,
      // as the function is async.
      invoke: async (type: string, payload: unknown) => handlers[type](payload),
    },
    HxApi: {
      logger: { takes: () => false, emit: () => {} },
      // The message is noted for the tests to compare; `void` makes the promise resolve with
      // undefined instead of the array's new length.
      postMessageToMain: (target: string, data: unknown) => Promise.resolve(void sent.push([target, data])),
    },
  });
  // The answer of `/slow` takes 300 ms, long enough for a time-out of 30 ms or an immediate abort
  // to come first.
  simulator
    .on('GET', '/fail', () => {
      throw new ServiceFailure(5, 'five');
    })
    .on('GET', '/device/machineInfo', () => {
      // The same code 5 as `/fail`, but on a path where `request` is expected to resolve with the
      // failed answer instead of rejecting.
      throw new ServiceFailure(5);
    })
    .on('GET', '/bytes', () => new Reply('raw bytes'))
    .on('GET', '/empty', () => new Reply('null'))
    .on('GET', '/slow', () => new Promise(resolve => setTimeout(resolve, 300)))
    .on('POST', '/echo', ({ body, headers }) => ({ body, type: headers['content-type'] }));
});
afterAll(() => simulator.close());

// The tests pick their environment through localStorage, so a leftover `testEnv` would send later
// ones elsewhere. `sent` is emptied in place because postMessageToMain holds on to this very
// array.
beforeEach(() => {
  localStorage.clear();
  sent.length = 0;
});

describe('environment', () => {
  // `TEST` has to give the same as no entry at all: production and `storage-us`. Only `test_us`
  // moves to materials and storage of its own.
  it.each([
    [null, 'localMaterials', true, 'storage-us'],
    ['TEST', 'localMaterials', true, 'storage-us'],
    ['test_us', 'localMaterials_testUSEnv', false, 'storage-test-us'],
  ])('follows testEnv %s', (testEnv, materials, isProdEnv, storage) => {
    // Null has to leave the entry unset, since setItem would store it as the text `null`.
    if (testEnv) localStorage.setItem('testEnv', testEnv);
    expect(getDomain()).toMatchObject({ LOCAL_MATERIALS: materials, isProdEnv });
    expect(getKVXStorage()).toBe(storage);
  });

  it('knows two languages of the services', () => {
    // Traditional Chinese is neither of the two, so it falls back to `en`.
    setClientLang('zh-TW');
    expect(getDomain().client.lang).toBe('en');
  });
});

describe('requests', () => {
  const at = (path: string) => simulator.address + path;

  // The ways to ask differ on a failure code: `requestOnce` and `request` reject with the answer,
  // while `serviceClient` resolves with it. The last line shows that an ordinary failure logs
  // nobody out.
  it('unwrap a successful answer and reject with the whole of another', async () => {
    await expect(requestOnce({ url: at('/echo'), method: 'post', data: { a: 1 } })).resolves.toMatchObject({
      body: { a: 1 },
    });
    await expect(requestOnce({ url: at('/fail') })).rejects.toEqual({ code: 5, data: null, msg: 'five' });
    await expect(request({ url: at('/fail') })).rejects.toMatchObject({ code: 5 });
    await expect(serviceClient.get('/fail')).resolves.toMatchObject({ code: 5 });
    await expect(request({ baseURL: simulator.address, url: '/device/machineInfo' })).resolves.toMatchObject({
      code: 5,
    });
    expect(sent).toEqual([]);
  });

  it('reject with an error that can be read when the answer can’t', async () => {
    // The body is the bare JSON `null`, which holds no code. The error's code is therefore a text,
    // and isLost in until-answered.ts counts such an error as lost, unlike one with a number such
    // as 5.
    await expect(requestOnce({ url: at('/empty') })).rejects.toMatchObject({ code: 'ERR_BAD_RESPONSE' });
  });

  it('log the user out when the login that asked has run out, and nobody else', async () => {
    simulator.expiredTokens.add('old');
    const headers = { uToken: 'old' };
    // The request carries the expired `old` each time; only the login kept in the page changes.
    // `old` comes last because `sent` is not emptied between rounds: the first two must leave it
    // empty, and the third adds exactly one message.
    for (const signedIn of ['', 'new', 'old']) {
      setLocalUToken(signedIn);
      await expect(requestOnce({ url: at('/echo'), headers })).rejects.toMatchObject({ code: 20101 });
      expect(sent).toEqual(signedIn === 'old' ? [['COMMON_VIEW:Logout', { origin: location.origin }]] : []);
    }
  });

  it('give binary answers as they stand and send compressed bodies', async () => {
    const blob = await requestOnce<Blob>({ url: at('/bytes'), responseType: 'blob' });
    expect(await blob.text()).toBe('raw bytes');
    const headers = { 'Content-Type': 'application/json;charset=UTF-8', 'Content-Encoding': 'gzip' };
    // The umlaut and the ß take more than one byte in UTF-8, so the name only comes back whole if
    // packing and unpacking agree on the encoding.
    const data = await gzipJson({ name: 'Füße' });
    await expect(requestOnce({ url: at('/echo'), method: 'post', headers, data })).resolves.toMatchObject({
      body: { name: 'Füße' },
    });
  });

  it('end by time-out, cancel and without a network', async () => {
    await expect(requestOnce({ url: at('/slow'), timeout: 30 })).rejects.toMatchObject({ code: 'ECONNABORTED' });
    const controller = new AbortController();
    // The abort follows in the same turn, before an answer can arrive. The expectation is attached
    // without an await in between, so the rejection never goes unhandled.
    const cancelled = requestOnce({ url: at('/slow'), signal: controller.signal });
    controller.abort();
    await expect(cancelled).rejects.toMatchObject({ code: 'ERR_CANCELED' });
    // This counts on nothing listening on port 9 of the machine that runs the tests.
    await expect(requestOnce({ url: 'http://127.0.0.1:9/' })).rejects.toMatchObject({ code: 'ERR_NETWORK' });
    await expect(requestOnce({ url: '/no-address-configured' })).rejects.toThrow('Network Error');
  });
});

describe('checkUpdate', () => {
  // Each call replaces the one package `app`, always at version 2.1.0; a test varies only the
  // flags and the advice.
  const offer = (extra: Record<string, unknown>, advice = 0) =>
    simulator.packages.set('app', { version: '2.1.0', content: 'new', advice, extra });
  const ask = (version: string, options = {}) => checkUpdate(version, 'app', { delay: 0, ...options });

  it('tells a newer version with its files and flags', async () => {
    // The installed 2.9.9 is below the required 3.0.0, hence `appVersionLow`. Advice 1 forces the
    // update here, but no longer does so once `silentUpgrade` is set below.
    offer({ incrementalUpgrade: true, iUminVersion: '2.1.0', minAppVersion: '3.0.0' }, 1);
    const result = await ask('2.0.5', { appVer: '2.9.9' });
    expect(result).toMatchObject({ latestVersion: '2.1.0', isHotMode: false, forceUpdate: true, appVersionLow: true });
    expect(result!.md5List).toEqual(['22af645d1859cb5ca6da0c484f1f37ea']);
    offer({ silentUpgrade: true }, 1);
    expect(await ask('2.0.5')).toMatchObject({ silent: true, forceUpdate: false });
  });

  it('gives null when there is nothing newer, and sends the shortened version', async () => {
    offer({});
    expect(await ask('2.3.15-beta.7.9')).toBeNull();
    expect(simulator.requests.at(-1)!.body.contentVersion).toBe('2.3.15.9');
    localStorage.setItem('mockAppVersion', '1.0.0');
    expect(await ask('2.0.0', { mockKey: 'mockAppVersion' })).toMatchObject({ shouldUpdate: true });
    await expect(ask('none')).rejects.toThrow("[kvx error] can't parse version 'none'");
  });

  it('has nothing to ask where no service is set up', async () => {
    offer({});
    // A newer package is on offer, so null can only come from `dev` having no address in the
    // settings above.
    localStorage.setItem('testEnv', 'dev');
    expect(await ask('1.0.0')).toBeNull();
  });

  it('asks for a list at once', async () => {
    offer({});
    const packages = [
      { id: 'app', contentVersion: '1.0.0' },
      { id: 'other', contentVersion: '1.0.0' },
    ];
    expect(await checkUpdate(packages, 'list', { delay: 0 })).toMatchObject({
      latestVersion: '2.1.0',
      downloadUrl: { app: `${simulator.address}/packages/app/app.zip` },
    });
  });
});

describe('endpoints', () => {
  it('stay silent while nobody is logged in', async () => {
    // Earlier tests have left requests in the log, which would spoil the comparison with an empty
    // list.
    simulator.requests.length = 0;
    expect(await getUserCustomMaterials()).toBeUndefined();
    await reportDeviceInfo({ sn: 'S', device: 'KM1', connectType: 'USB' });
    expect(simulator.requests).toEqual([]);
  });

  it('send a cloud project compressed, with the login', async () => {
    // Reading `body.project.id` works only if the compressed body was unpacked on arrival. The
    // header is looked up as `utoken` because Node gives the names of incoming headers in lower
    // case.
    simulator.on('POST', '/kvx-cloud/v1/front/project', ({ body, headers }) => {
      if (headers.utoken !== account.token) throw new ServiceFailure(20101);
      return { cloudProjectId: `cloud-${body.project.id}`, cloudSyncTime: 1 };
    });
    await expect(createCloudProject({ project: { id: 'p' } }, account)).resolves.toMatchObject({
      cloudProjectId: 'cloud-p',
    });
  });

  it('ask for what a link names, and for nothing else', async () => {
    // This route does answer, so a link name that climbed up to it would bring back a list instead
    // of the expected rejection and null.
    simulator.on('GET', '/elsewhere', () => [{ id: 1 }]);
    const way = '../../../../elsewhere?';
    await expect(getMakingFiles(way)).rejects.toBeDefined();
    expect(await getUpdateKvxMaterialPara(way, { updatedAt: 0, matrixUpdatedAt: 0 })).toBeNull();
    simulator.requests.length = 0;
    expect(await getUpdateKvxMaterialPara('..', { updatedAt: 0, matrixUpdatedAt: 0 })).toBeNull();
    expect(simulator.requests).toEqual([]);
  });

  it('repeat a key for each item of a list', async () => {
    simulator.on('GET', '/v1/web/my/files', () => ({ list: [] }));
    await fetchCloudFileInfo({ current: 1, ids: ['a', 'b'] }, account);
    expect(simulator.requests.at(-1)!.query.toString()).toBe('current=1&ids=a&ids=b');
  });

  it('fall back calmly', async () => {
    expect(await getUserSubscription()).toEqual({ type: 0 });
    // Asked before its route exists, the configuration is empty; asked again after, it is filled.
    // An empty result must therefore not be kept. `showBrennic` is false because the list names
    // only the other code.
    expect(await getKVXConfig()).toEqual({});
    simulator.on('GET', '/efficacy/v1/data/type/kvx_ext_application/items', () => [{ code: 'AIDORA' }]);
    expect(await getKVXConfig()).toEqual({ showBrennic: false, showAidora: true });
  });

  it('fill in what a cut-out update leaves open', async () => {
    simulator.on('PUT', '/ai/v3/mindloom/task/cutout', () => null);
    await updateCutoutInfo({ task_id: 't' }, 'token');
    expect(simulator.requests.at(-1)!.body).toEqual({ task_id: 't', mask_url: '', is_edit: 0 });
  });
});
