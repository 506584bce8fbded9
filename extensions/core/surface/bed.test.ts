import { beforeEach, expect, it } from 'vitest';
import { ext, answers, manifests, openPage, say, sendWhile } from '../testing/networked-machine';
import { digestOf, isMeasuredLast, noteMeasured } from './measured-here';

const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
let measured: string;
beforeEach(async () => {
  ext.deviceInfo = { snCode: 'one' };
  measured = await digestOf(surface);
});

it('trusts no heights when a piece was made unheard before somebody framed', async () => {
  await noteMeasured(surface, 'one', 'own');
  const isTrustedAfter = (lastJob: string) => {
    say('IDLE', 'frame', { lastJob });
    return isMeasuredLast(measured, 'one');
  };
  expect(['own', 'theirs'].map(isTrustedAfter)).toEqual([true, false]);
});

it('trusts no heights either when the firmware doesn’t name the piece, but the machine has another job', async () => {
  await openPage({ indexedDBWrapper: { add: async () => {}, get: async () => undefined } });
  ext.deviceInfo.snCode = 'one';
  answers.status = '{"status":"IDLE","taskId":"frame","progress":0,"time":0}';
  const isTrustedWith = async (job: string) => {
    await noteMeasured(surface, 'one', 'own');
    answers.job = `{"name":"${job}.gcode"}`;
    await ext.onConnected();
    return isMeasuredLast(measured, 'one');
  };
  expect([await isTrustedWith('own'), await isTrustedWith('theirs')]).toEqual([true, false]);
});

it('keeps what was measured when the machine refuses the job', async () => {
  await openPage({ showMessage: () => {} });
  ext.deviceInfo = { snCode: 'one' };
  manifests['/job.json'] = { params: { measured } };
  await noteMeasured(surface, 'one', '');
  await expect(sendWhile(async () => 'error other file')).rejects.toThrow('refuses');
  expect(isMeasuredLast(measured, 'one')).toBe(true);
});
