import { afterEach, describe, expect, it, vi } from 'vitest';
import { FakeWorker, startFake as start } from './fake-worker.test-helper';
import { WorkerBasic } from './worker-basic';
import { WorkerPool } from './worker-pool';

afterEach(() => vi.useRealTimers());

describe('WorkerPool', () => {
  it('runs seven tasks three at a time, one failing, and leaves no worker over', async () => {
    let running = 0;
    let most = 0;
    const work = async (value: number) => {
      most = Math.max(most, ++running);
      await new Promise(resolve => setTimeout(resolve, 5));
      running--;
      if (value === 4) throw new Error('no four');
      return value * 2;
    };
    const pool = new WorkerPool(start({ work }), 3);
    const calls = [1, 2, 3, 4, 5, 6, 7].map(value => pool.executeTask({ type: 'work', params: [value] }));
    expect(FakeWorker.alive).toBe(3);
    const results = await Promise.allSettled(calls);
    expect(
      results.map(result => (result.status === 'fulfilled' ? result.value : (result.reason as Error).message)),
    ).toEqual([2, 4, 6, 'no four', 10, 12, 14]);
    expect(most).toBe(3);
    expect(FakeWorker.alive).toBe(0);
    await expect(pool.executeTask({ type: 'work', params: [8] })).resolves.toBe(16);
    expect(FakeWorker.alive).toBe(0);
  });

  it('settles a cancelled task at once and goes on with the next one', async () => {
    const pool = new WorkerPool(start({ work: (value: number) => (value === 1 ? new Promise(() => {}) : value) }));
    let cancel = () => {};
    const stuck = pool.executeTask({ type: 'work', params: [1], addCallback: (_, stop) => (cancel = stop) });
    const next = pool.executeTask({ type: 'work', params: [2] });
    cancel();
    await expect(stuck).rejects.toThrow('cancel');
    await expect(next).resolves.toBe(2);
    expect(FakeWorker.alive).toBe(0);
  });

  it('rejects what the worker does not know, and everything without a factory', async () => {
    await expect(new WorkerPool(start({})).executeTask({ type: 'toString', params: [] })).rejects.toThrow('toString');
    await expect(new WorkerPool().executeTask({ type: 'work', params: [] })).rejects.toThrow(
      'WorkerClass is not defined',
    );
  });
});

describe('WorkerBasic', () => {
  it('pairs replies with their requests and passes on what belongs to none', async () => {
    const handlers = {
      slow: (value: number) => new Promise(resolve => setTimeout(() => resolve(value), 5)),
      fail: () => Promise.reject(new Error('broken')),
    };
    const client = new WorkerBasic(start(handlers));
    const heard: unknown[] = [];
    client.on('message', message => heard.push(message));
    const slow = client.request({ type: 'slow', data: 1 });
    await expect(client.request({ type: 'fail' })).rejects.toThrow('broken');
    (client.worker as unknown as FakeWorker).say({ type: 'status', data: 'half' });
    await expect(slow).resolves.toBe(1);
    expect(heard).toEqual([{ type: 'status', data: 'half' }]);
    client.destroy();
    await expect(client.request({ type: 'slow' })).rejects.toThrow('worker is not define.');
  });

  it('ends what waits for a worker that could not be loaded', async () => {
    const client = new WorkerBasic(start({ never: () => new Promise(() => {}) }));
    const waiting = expect(client.request({ type: 'never' })).rejects.toThrow('The worker failed.');
    (client.worker as unknown as FakeWorker).dispatchEvent(new Event('error'));
    await waiting;
  });

  it('ends every request: by time-out or when the client is destroyed', async () => {
    vi.useFakeTimers();
    const client = new WorkerBasic(start({ never: () => new Promise(() => {}) }));
    const late = expect(client.request({ type: 'never' }, 5000)).rejects.toThrow('worker request error');
    await vi.advanceTimersByTimeAsync(5000);
    await late;
    const left = expect(client.request({ type: 'never' })).rejects.toThrow('worker did destroy');
    client.destroy();
    await left;
  });
});
