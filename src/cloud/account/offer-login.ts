import { delay } from '@/platform/async';
import { MESSAGE_ORIGIN_NAME } from './constants';

/** A page that takes the login over says so within this time, in milliseconds. */
const [STEP, STEPS] = [10, 6];

/** Asks the page around this one whether it lets the user sign in. */
export async function offerLogin(action: string, platform: string): Promise<boolean> {
  const key = Date.now();
  let answer: boolean | undefined;
  const listen = ({ data, source }: MessageEvent) => {
    if (source === window.parent && data?.action === `${action}-${key}`) answer = Boolean(data.notOpenModal);
  };
  window.addEventListener('message', listen);
  window.parent.postMessage({ action, key, from: MESSAGE_ORIGIN_NAME, platform }, '*');
  for (let step = 1; answer === undefined && step < STEPS; step++) await delay(STEP);
  window.removeEventListener('message', listen);
  return answer === true;
}
