import { expect, it, vi } from 'vitest';
import { PendingRequests } from './correlation';

it('gives each request its own reply', async () => {
  const requests = new PendingRequests<string>();
  const [one, two] = [requests.add(), requests.add()];
  requests.resolve(two.id, 'two');
  requests.reject(one.id, new Error('one'));
  await expect(one.reply).rejects.toThrow('one');
  await expect(two.reply).resolves.toBe('two');
  expect(requests.resolve(two.id, 'late')).toBe(false);
  expect(requests.size).toBe(0);
});

it('ends requests by time or all at once', async () => {
  vi.useFakeTimers();
  const requests = new PendingRequests();
  const slow = requests.add({ timeout: 10, timeoutMessage: 'too slow' });
  const patient = requests.add();
  vi.advanceTimersByTime(11);
  await expect(slow.reply).rejects.toThrow('too slow');
  requests.rejectAll(new Error('gone'));
  await expect(patient.reply).rejects.toThrow('gone');
  vi.useRealTimers();
});
