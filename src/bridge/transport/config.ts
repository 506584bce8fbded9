import { CONFIG_ELEMENT, type ViewConfig } from '@/protocol/shell';

const read = (): ViewConfig => {
  const element = document.getElementById(CONFIG_ELEMENT);
  if (!element) throw new Error('This page was not opened by Loomwork.');
  const config = JSON.parse(element.textContent ?? '') as ViewConfig;
  element.remove();
  return config;
};

/** Read once, and gone from the page before its own scripts run. */
export const config = read();

const hasParentOfOurs = () => {
  try {
    return window.parent !== window && window.parent.location.origin === location.origin;
  } catch {
    return false;
  }
};

/** A page that another page of the same view shows in a frame. */
export const isInnerPage = hasParentOfOurs();
