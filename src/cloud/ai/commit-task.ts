import { isMatch } from 'lodash-es';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { isLost } from '@/platform/services/until-answered';
import { useNetwork } from '@/platform/use-network';
import { projectSource, type Account } from '@/recovery/project-source';
import { getNewestTasks } from './ai-service';
import type { HistoryTask } from './panel-types';

type Body = Record<string, unknown> & { scene: string };

/** A task that the service has taken, and that is paid. */
export interface CommittedTask {
  task_id: string;
  /** In seconds. */
  estimated_duration?: number;
}

/** Tasks of this page: none is taken for another one's. */
const taken = new Set<string>();
export function takeTask(id?: string): boolean {
  if (!id || taken.has(id)) return false;
  taken.add(id);
  return true;
}

const LOOKS = 3;
const PAUSE = 2000;
const LONGEST_PAUSE = 30_000;

/**
 * Commits a task, which is paid, once. The service takes no mark of ours with it: when the answer gets lost, its list of
 * tasks tells. That is asked while there is a network and the task's owner is signed in.
 */
export async function commitTask(
  body: Body,
  account: Account,
  send: () => Promise<Partial<CommittedTask> | null | undefined>,
  pause = PAUSE,
): Promise<CommittedTask> {
  const [began, clock] = [performance.now(), Date.now()];
  // One clock stands while the computer sleeps, the other may be set back.
  const findAge = () => Math.max(performance.now() - began, Date.now() - clock) / 1000;
  let failure: unknown = new Error('The service named no task.');
  try {
    const answer = await send();
    if (takeTask(answer?.task_id)) return answer as CommittedTask;
  } catch (error) {
    if (!isLost(error)) throw error;
    failure = error;
  }
  logger.warn('=> AI task: looked up', failure);
  const found = await findLostTask(body, account, findAge, pause);
  if (!found) throw failure;
  return found;
}

/** Looks for a task whose answer never came, which the service may still be about to take. `findAge`: in seconds. */
export async function findLostTask(
  body: Body,
  account: Pick<Account, 'uid'>,
  findAge: () => number,
  pause = PAUSE,
): Promise<CommittedTask | undefined> {
  for (let looks = 0, rest = pause; looks < LOOKS;) {
    await delay(rest);
    const { uid, token } = projectSource().account;
    if (!useNetwork().isOnline.value || uid !== account.uid) continue;
    try {
      const found = await findTask(body, token, findAge);
      if (found) return { task_id: found.id, estimated_duration: found.estimated_duration };
      looks++;
    } catch (error) {
      logger.warn('=> AI task: list', error);
      rest = Math.min(rest * 2, LONGEST_PAUSE);
    }
  }
  return undefined;
}

/** The oldest task that has all that was sent, isn't known here, and is no older than the press. */
async function findTask(body: Body, token: string, findAge: () => number) {
  const { list, now } = await getNewestTasks(body.scene, token);
  const since = now - findAge() - 1;
  const isMeant = (task: HistoryTask) => task.created_at > since && isMatch(task.generated_param, body);
  return list.findLast(task => isMeant(task) && takeTask(task.id));
}
