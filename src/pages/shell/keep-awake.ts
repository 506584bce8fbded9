/** The browser drops the lock whenever the window is hidden. */
export const keepAwake = (): void => {
  const lock = () => {
    if (document.visibilityState === 'visible') navigator.wakeLock?.request('screen').catch(() => {});
  };
  document.addEventListener('visibilitychange', lock);
  lock();
};
