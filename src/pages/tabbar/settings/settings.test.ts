// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { onQuickClicks } from './quick-clicks';
import { useDriverStates } from './use-driver-states';
import { useTestChannel } from './use-test-channel';

/**
 * Shared by the mock factory and the tests: vi.mock is hoisted above ordinary constants, so a
 * plain const would not exist yet. The factory looks up `check` at each call, which lets a test
 * replace it later.
 */
const driver = vi.hoisted(() => ({ check: async (_: string) => true as boolean }));
vi.mock('@/devices/usb-driver', () => ({
  DriverType: { CH340: 'CH340', GD32: 'gd32', RNDIS: 'RNDIS' },
  Driver: { check: (kind: string) => driver.check(kind) },
}));
vi.mock('@/platform/services/environment', () => ({ getProductionCommonApi: () => 'https://updates.example' }));
vi.mock('@/platform/services/application-config', () => ({
  getPkgConfig: async () => ({ uatKey: 'sesame', previewTarget: 'uat-7' }),
}));

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});

it('opens what is hidden at the fifth quick click, and again at the tenth', () => {
  const act = vi.fn();
  const click = onQuickClicks(act);
  for (let count = 0; count < 4; count++) click();
  // The pause ends the series of four, so the click after it counts as the first of a new one.
  // Nine more make ten, which gives two calls.
  vi.advanceTimersByTime(500);
  click();
  expect(act).not.toHaveBeenCalled();
  for (let count = 0; count < 9; count++) click();
  expect(act).toHaveBeenCalledTimes(2);
});

it('offers a driver that can’t be looked for', async () => {
  driver.check = async kind => {
    if (kind === 'gd32') throw new Error('No such tool');
    return true;
  };
  const { states, checkAll } = useDriverStates();
  await checkAll();
  // The error of one kind ends as "not installed" and neither rejects `checkAll` nor touches the
  // other kinds.
  expect(states.gd32).toEqual({ isInstalled: false, isChecking: false });
  expect(states.CH340.isInstalled).toBe(true);
});

it('asks for test versions only with the key that the service holds', async () => {
  const channel = useTestChannel();
  await channel.load();
  channel.type('sesame');
  // `type` is debounced by 300 ms, so nothing is stored before this.
  await vi.advanceTimersByTimeAsync(300);
  expect([localStorage.getItem('uatPwd'), localStorage.getItem('mockUpdateDeviceId')]).toEqual(['sesame', 'uat-7']);
  channel.type('sesam');
  await vi.advanceTimersByTimeAsync(300);
  // Both entries must go, the device id as well as the key.
  expect(localStorage.length).toBe(0);
});
