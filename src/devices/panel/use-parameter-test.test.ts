// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { useParameterTest } from './use-parameter-test';

beforeEach(() => {
  // A new Pinia per test keeps a panel opened in one test from still being open in the next.
  setActivePinia(createPinia());
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('closes itself and no panel that opens right after it', () => {
  const extraApp = useExtraAppStore();
  extraApp.updateCurrentPanel(ExtraApp.ParamTest);
  const { isParamTest, cancelParamTest } = useParameterTest();
  expect(isParamTest.value).toBe(true);
  cancelParamTest();
  expect(isParamTest.value).toBe(false);
  extraApp.updateCurrentPanel(ExtraApp.QRCode);
  // Runs whatever the closing has put off to a timer. If a late close still came, it would replace
  // `QRCode` here and the last expectation would fail.
  vi.runAllTimers();
  expect(extraApp.activePanel).toBe(ExtraApp.QRCode);
});
