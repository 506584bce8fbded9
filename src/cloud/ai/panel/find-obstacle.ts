import { logger } from '@/platform/logger';
import { useImagoraPanelStore } from '../panel-store';
import { hasForbiddenWords } from '../prompts';
import { gl } from '../remote-texts';
import { findMissing, hasExtraText, type GenerationForm } from './generation-body';
import { tellText } from './tell-text';

/** Asks again before it says so. Where nobody answers, the service itself decides. */
async function lacksCredits(findCost: () => number): Promise<boolean> {
  const store = useImagoraPanelStore();
  if (store.userCredits >= findCost()) return false;
  try {
    await store.initUserCredits();
  } catch (error) {
    logger.warn('=> AI credits', error);
    return false;
  }
  return store.userCredits < findCost();
}

async function findForbidden(form: GenerationForm): Promise<string> {
  if (await hasForbiddenWords(form.prompt.trim())) return 'prohibitWord';
  return hasExtraText(form.scene) && (await hasForbiddenWords(form.extraText)) ? 'prohibitWord(text)' : '';
}

/** Why nothing is sent to the service, after the user has heard of it; empty when all is well. */
export async function findObstacle(
  form: GenerationForm,
  findCost: () => number,
  warnOfCredits: () => void,
): Promise<string> {
  const missing = findMissing(form);
  if (missing) {
    tellText('warning', gl(missing));
    return gl(missing);
  }
  if (await lacksCredits(findCost)) {
    warnOfCredits();
    return 'insufficientPoints';
  }
  const reason = await findForbidden(form);
  if (reason) tellText('warning', gl('generate.valid.prompt'));
  return reason;
}
