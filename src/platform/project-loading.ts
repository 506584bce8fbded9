import { isInBrowser } from './bridge';

const SETTLE_DELAY = 150;
const LONGEST_WAIT = 1000;

declare global {
  interface Window {
    hideProjectLoading?: () => Promise<void>;
  }
}

/** Lets the bar of the loading screen grow until the project is there. */
export function startProjectLoading(screen: HTMLElement, bar: HTMLElement): void {
  if (isInBrowser || import.meta.env.DEV) {
    screen.remove();
    return;
  }
  let progress = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = (value: number) => {
    progress = value;
    bar.style.width = `${Math.min(value, 100)}%`;
  };
  const grow = () => {
    show(progress + (progress <= 80 ? 3 : Math.random()));
    if (progress <= 99) timer = setTimeout(grow, Math.random() * 300);
  };
  grow();

  window.hideProjectLoading = async () => {
    clearTimeout(timer);
    await new Promise<void>(resolve => {
      bar.addEventListener('transitionend', () => setTimeout(resolve, SETTLE_DELAY), { once: true });
      setTimeout(resolve, LONGEST_WAIT);
      show(100);
    });
    screen.remove();
  };
}
