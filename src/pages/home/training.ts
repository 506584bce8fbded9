import { shallowRef } from 'vue';
import { getPassport } from '@/cloud/account';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { getLearningStatusByApi } from '@/platform/services/user-service';
import { addParamsToUrl, getUrlParamByKey } from '@/platform/url';
import { postMessageToAllView } from '@/platform/view-messages';
import { safeVideoKeysMap } from '@/protocol/user';
import type { TextKey } from '@/texts';
import { useEmbedPageStore } from './stores/embed-page-store';
import { useHomeStore } from './stores/home-store';
import { useUserStore } from './stores/user-store';

const kinds = Object.values(safeVideoKeysMap);
const kindOf = (machineType = 'LASER') => {
  const name = machineType.toUpperCase();
  return Object.hasOwn(safeVideoKeysMap, name) ? safeVideoKeysMap[name as keyof typeof safeVideoKeysMap] : undefined;
};
const trainingPage = () => getPassport()?.getUrl('profile/training') ?? '';
const withoutQuery = (url: string) => url.replace(/\?[^#]*/, '');

/** Says that the user needn't see the training again. Whoever shows it empties it. */
export const learnedNotice = shallowRef<TextKey>();

/** Shows the course on how to work safely with a kind of machine. */
export function openTraining(machineType?: string, autoplay = false): void {
  const url = trainingPage();
  if (!url) return;
  const params = { 'video-type': kindOf(machineType)?.videoType ?? 'laser', ...(autoplay && { autoplay: 'true' }) };
  useEmbedPageStore().openEmbedPage(addParamsToUrl(url, { ...params, l: useHomeStore().lang }));
}

/** Shows a web page over the home page. A training belongs to a user, so that one signs in first. */
export async function openPageFromOutside(url: string): Promise<void> {
  const page = useEmbedPageStore();
  if (!trainingPage() || withoutQuery(url) !== withoutQuery(trainingPage())) return page.openEmbedPage(url);
  const { ut } = await checkLogin();
  if (!ut) return;
  page.openEmbedPage(url);
  const kind = kinds.find(({ videoType }) => videoType === getUrlParamByKey(url, 'video-type'));
  const learned = await getLearningStatusByApi();
  if (learned[kind?.finishKey ?? 'isFinish']) learnedNotice.value = (kind ?? safeVideoKeysMap.LASER).learnedMessageKey;
}

/** The training's page says that the user has seen all of it. */
export function finishTraining(machineType?: string): void {
  const kind = machineType && kindOf(machineType);
  if (!kind) return;
  void postMessageToAllView({ action: 'IsLearningComplete', [kind.status]: true });
  localStorage.setItem(kind.status, 'true');
  void useUserStore().updateTrainingFinishFlag();
}

/** Job screens ask the storage while the service can't be reached. */
export async function rememberTrainings(): Promise<void> {
  try {
    const learned = await getLearningStatusByApi();
    for (const { status, finishKey } of kinds) localStorage.setItem(status, String(learned[finishKey]));
  } catch (error) {
    logger.warn('=> trainings', error);
  }
}
