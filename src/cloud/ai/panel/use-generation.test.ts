// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { effectScope } from 'vue';
import { startOnline } from '@/cloud/testing/online';
import { openEditor } from '@/project/testing/open-editor';
import { useImagoraPanelStore } from '../panel-store';
import { emptyConfig } from '../panel-types';
import { useGeneration } from './use-generation';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
});
afterAll(() => online.stop());
beforeEach(async () => {
  await openEditor();
  online.signIn();
  online.simulator.faults.clear();
});

/**
 * What one picture costs when the configuration names no price, as with the empty one used here.
 */
const COST = 6;
const commits = () => online.simulator.requests.filter(({ path }) => path.endsWith('/task/commit')).length;
const credits = () => online.ai.creditsOf(online.ann.uid);

function openForm(warnOfCredits = vi.fn()) {
  // The form's watchers belong to this scope. Stopping it keeps a finished test's form from
  // reacting to the store in later tests.
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  const surroundings = { config: emptyConfig, warnOfCredits, onGenerate: vi.fn() };
  return scope.run(() => useGeneration(surroundings))!;
}

it('shows a picture from words whose answer was lost', async () => {
  const { form, generate } = openForm();
  Object.assign(form, { scene: 'Sorvane', prompt: 'a fox' });
  const before = credits();
  // The page has to know of enough credits, or the form would ask for them again before it sends
  // anything.
  useImagoraPanelStore().userCredits = before;
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/commit', times: 1 });
  // The first call marks the form as submitting before it waits for anything, so the second
  // returns at once. One charge at the end shows that neither it nor the lost answer led to a
  // second paid task.
  await Promise.all([generate(), generate()]);
  const [shown] = useImagoraPanelStore().historyList;
  expect(shown).toMatchObject({ scene: 'Sorvane', generated_param: { text_prompts: [{ text: 'a fox' }] } });
  expect(credits()).toBe(before - COST);
});

it('sends nothing that has a word which the service refuses', async () => {
  const { form, generate } = openForm();
  Object.assign(form, { scene: 'Sorvane', prompt: 'a forbidden fox' });
  // Credits are checked before words, so they must suffice for the word to be what stops the
  // press.
  useImagoraPanelStore().userCredits = credits();
  const before = commits();
  await generate();
  expect(commits()).toBe(before);
});

it('warns when the service knows of fewer credits than the page', async () => {
  const warnOfCredits = vi.fn();
  const { form, isSubmitting, generate } = openForm(warnOfCredits);
  // One picture more than the credits pay for: 60 credits would give 11 pictures for 66. The count
  // comes after the scene, because a change of scene sets the count back at once.
  Object.assign(form, { scene: 'Sorvane', prompt: 'a fox', count: 1 + credits() / COST });
  // Twice the real credits let the press pass the page's own check, so the refusal comes from the
  // service.
  useImagoraPanelStore().userCredits = 2 * credits();
  await generate();
  expect(warnOfCredits).toHaveBeenCalledOnce();
  expect(isSubmitting.value).toBe(false);
});
