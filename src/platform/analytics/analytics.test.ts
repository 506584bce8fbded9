// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { sendServiceRequest } from '@/host/online/service-requests';
import { ServiceSimulator } from '../../../simulator/services/server';

const open = async (settings: object, invoke: (type: string, request: any) => unknown = () => undefined) => {
  // Makes the imports below run anew, so that module state such as the remembered machine doesn't
  // pass from one test to the next.
  vi.resetModules();
  const asked = vi.fn(invoke);
  // Any synchronous question gets the same settings object, and every invoke goes through `asked`,
  // where the tests count and read the requests.
  Object.assign(window, {
    HxApi: { version: '1.2.3', logger: { takes: () => false, emit: () => {} } },
    $rpcClient: { sendSync: () => settings, invoke: async (type: string, request: unknown) => asked(type, request) },
  });
  // Imported only now, with the globals in place; static imports would run before them.
  const files = [
    import('./application-events'),
    import('./click-tracking'),
    import('./device-events'),
    import('./measurement'),
    import('./usage-client'),
  ] as const;
  const [application, clicks, devices, measurement, client] = await Promise.all(files);
  return { asked, analytics: { ...application, ...clicks, ...devices, ...measurement, ...client } };
};

// An empty storage means consent, because only the stored text 'false' refuses it.
beforeEach(() => localStorage.clear());

it('sends nothing unless the deployment names an address', async () => {
  vi.useFakeTimers();
  // There is a secret but no address, and no entry for usage events at all, so both ways of
  // sending must stay silent.
  const { analytics, asked } = await open({ measurement: { production: { apiSecret: 'S' } } });
  analytics.sensorsTrack('buttonClick', { elementId: 'a' });
  analytics.gtmDeviceInfoVariableData({ snCode: 'SN' });
  analytics.sendMeasurement('connectDevice');
  // Ten seconds of fake time let delayed sending come due before the calls are counted.
  await vi.advanceTimersByTimeAsync(10000);
  vi.useRealTimers();
  expect(asked).not.toHaveBeenCalled();
});

it('sends nothing without the user’s consent, and again once it is given', async () => {
  const address = 'http://m.example/collect';
  const settings = { measurement: { production: { address } }, usageEvents: { address } };
  const { analytics, asked } = await open(settings, () => ({ status: 200, headers: {}, body: new Uint8Array() }));
  localStorage.setItem('ALLOW_USAGE_DATA', 'false');
  analytics.sendMeasurement('refused');
  analytics.sensorsTrack('refused');
  localStorage.setItem('ALLOW_USAGE_DATA', 'true');
  analytics.sendMeasurement('allowed');
  analytics.sensorsTrack('allowed');
  // One request for the measurement and one for the usage event.
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2), 5000);
  expect(JSON.stringify(asked.mock.calls)).not.toContain('refused');
});

it('tries a measurement four times, eight requests at once', async () => {
  let running = 0;
  let most = 0;
  const { analytics, asked } = await open(
    { measurement: { production: { address: 'http://m.example/collect' } } },
    async () => {
      // The count rises before the await and falls after it, so `most` ends as the highest number
      // of requests open together.
      most = Math.max(most, ++running);
      await Promise.resolve();
      running--;
      return { failure: { code: 'ERR_NETWORK', message: 'Network Error' } };
    },
  );
  analytics.updateGA4OriginInfo({ identity_sn: 'SN' });
  for (let index = 0; index < 20; index++) analytics.sendMeasurement('e', { list: [1] });
  // 20 events with 4 attempts each make 80 requests.
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(80));
  expect(most).toBe(8);
  const body = JSON.parse(asked.mock.calls[0][1].body as string);
  expect(body.client_id).toMatch(/^\d+\.[a-z0-9]{8}$/);
  // The list arrives as JSON text, joined by the version from HxApi and the serial number set
  // above.
  expect(body.events).toEqual([{ name: 'e', params: { list: '[1]', kvx_version: '1.2.3', identity_sn: 'SN' } }]);
});

it('sends usage events in batches with what is known of page and machine', async () => {
  const simulator = await new ServiceSimulator().on('POST', '/usage', () => null).listen();
  const { analytics } = await open({ usageEvents: { address: `${simulator.address}/usage` } }, (_, request) =>
    sendServiceRequest(request),
  );
  analytics.gtmDeviceInfoVariableData({ snCode: 'A', taskTimes: 3 });
  // Machine B is registered for this one event and A put back afterwards, so the click that
  // follows bears A again.
  analytics.gtmDeviceException({ code: 1, snCode: 'B' }, { snCode: 'B' });
  analytics.gtmButtonClick({ name: 'save' });
  await vi.waitFor(() => expect(simulator.requests).toHaveLength(1), 5000);
  const events = simulator.requests[0].body as any[];
  expect(events.map(({ event, identities }) => [event, identities.identity_SN])).toEqual([
    ['deviceException', 'B'],
    ['buttonClick', 'A'],
  ]);
  // The count was given as taskTimes and comes out as workTimes.
  expect(events[1].properties).toMatchObject({ elementId: 'save', deviceInfo: { snCode: 'A', workTimes: 3 } });
  await simulator.close();
});

it('records clicks on what has an id, with the properties it carries', async () => {
  const { analytics } = await open({});
  const log = vi.fn();
  // No address is configured here, so the debug log shows what would have been tracked.
  (window as any).HxApi.logger = { takes: () => true, emit: log };
  document.body.innerHTML = `<div id="app"><button id="a" data-sensor-place="bar"><i></i></button><p></p></div>`;
  analytics.trackClicks();
  document.querySelector('i')!.click();
  // The nearest match for the paragraph is the ignored `app` container, so only the click inside
  // the button is logged.
  document.querySelector('p')!.click();
  expect(log.mock.calls).toEqual([['debug', ['sensorsTrack', 'buttonClick', { elementId: 'a', place: 'bar' }]]]);
});
