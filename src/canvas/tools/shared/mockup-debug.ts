import { MOCKUP_PREVIEW_CONFIG } from '../../defaults';

/** On with the page global or the page setting "debugMockup": the values of the preview can then be tuned live. */
export function isMockupDebugging(): boolean {
  const page = globalThis as { debugMockup?: unknown; MOCKUP_PREVIEW_CONFIG?: typeof MOCKUP_PREVIEW_CONFIG };
  if (!page.debugMockup && localStorage.getItem('debugMockup') !== 'true') return false;
  if (!page.MOCKUP_PREVIEW_CONFIG) {
    console.log('%c[ Mockup ] debug mode enabled', 'color: white; background: blue; font-size: 24px');
    page.MOCKUP_PREVIEW_CONFIG = MOCKUP_PREVIEW_CONFIG;
  }
  return true;
}
