import { createPinia, setActivePinia } from 'pinia';

/** A tab bar that has just begun, with nothing stored and a host that only listens. Gives what it tells all views. */
export function beginPage(): unknown[] {
  const told: unknown[] = [];
  localStorage.clear();
  sessionStorage.clear();
  Object.assign(window, {
    HxApi: {
      logger: { takes: () => false, emit: () => {} },
      postMessageToMain: () => Promise.resolve(),
      postMessageToAllView: (message: unknown) => Promise.resolve(void told.push(message)),
    },
  });
  setActivePinia(createPinia());
  return told;
}
