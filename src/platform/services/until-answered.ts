import { delay } from '../async';

/** Whether nobody knows what became of a request: it failed without a code of the service, which may have done it. */
export const isLost = (error: unknown): boolean => typeof (Object(error) as { code?: unknown }).code !== 'number';

const TRIES = 3;
const PAUSE = 1000;

/** Sends again what got no answer. The request has to bear that its work is done already. */
export async function untilAnswered<Result>(send: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++)
    try {
      return await send();
    } catch (error) {
      if (!isLost(error) || attempt === TRIES) throw error;
      await delay(PAUSE);
    }
}
