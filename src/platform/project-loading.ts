import { isInBrowser } from './bridge';

declare global {
  interface Window {
    hideProjectLoading?: () => Promise<void>;
  }
}

let timer: ReturnType<typeof setTimeout> | undefined;
let grow = () => {};

/** Lets the bar of the loading screen grow until the project is there. */
export function startProjectLoading(screen: HTMLElement, bar: HTMLElement): void {
  if (isInBrowser || import.meta.env.DEV) {
    screen.remove();
    return;
  }
  let progress = 0;
  grow = () => {
    progress += progress <= 80 ? 3 : Math.random();
    bar.style.width = `${Math.min(progress, 100)}%`;
    if (progress <= 99) timer = setTimeout(grow, Math.random() * 300);
  };
  grow();

  window.hideProjectLoading = () => {
    clearTimeout(timer);
    grow = () => {};
    screen.remove();
    return Promise.resolve();
  };
}

/** Nobody sees the page, and a bar that grows keeps a processor busy. Gives the function that lets it go on. */
export function pauseProjectLoading(): () => void {
  clearTimeout(timer);
  return () => grow();
}
