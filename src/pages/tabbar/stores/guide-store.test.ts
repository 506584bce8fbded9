// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { guideMessages } from '../guide/guide-messages';
import { beginPage } from '../testing/begin-page';
import { useGuideStore } from './guide-store';
import { useTabsStore } from '../tabs/tabs-store';

interface Buttons {
  onDoneClick(): void;
  onCloseClick(): void;
}
/**
 * Stands in for the tour on the screen: it keeps the steps and the callbacks, so a test presses a
 * button by calling its callback.
 */
const tour = vi.hoisted(() => ({ buttons: undefined as unknown as Buttons, steps: [] as { element: string }[] }));
vi.mock('../guide/tour', () => ({
  createTour(steps: typeof tour.steps, options: Buttons) {
    Object.assign(tour, { buttons: options, steps });
    return { drive: () => {}, destroy: () => {}, refresh: () => {} };
  },
}));

let told: any[] = [];
/**
 * Messages carry their name in one of three fields; the first that is set counts.
 */
const names = () => told.map(({ action, eventName, type }) => (action ?? eventName ?? type) as string);
const stored = () => JSON.parse(localStorage.getItem('finishGuide') ?? '{}') as { type?: string };

beforeEach(() => void (told = beginPage()));

it('welcomes only those who have never been here, and nobody who takes projects back', async () => {
  const guide = useGuideStore();
  // True means that projects are being taken back after a crash, which rules out the welcome.
  guide.loadersCache = Promise.resolve(true);
  await guide.initShowGuideStatus();
  expect(guide.showWelcome).toBe(false);
  guide.loadersCache = undefined;
  await guide.initShowGuideStatus();
  expect(guide.showWelcome).toBe(true);
  guide.welcomeSkip();
  // Skipping the welcome stores only 'home', so the guide in a project is still due.
  expect([guide.hasFullScreenUI, stored().type, guide.projectGuideShow()]).toEqual([false, 'home', true]);
  // The stored record alone now prevents a second welcome.
  await guide.initShowGuideStatus();
  expect(guide.showWelcome).toBe(false);
});

// The last column lists what follows the two messages that end any guide. Only a guide for a
// machine can lead to the device guide, and `opensNext: false` holds that back.
it.each([
  ['left', {}, 'onCloseClick', ['SkipProjectGuide']],
  ['followed to its end', {}, 'onDoneClick', ['CompleteProjectGuide', 'OpenConnectDevice']],
  ['followed for a machine', { fromDevice: true }, 'onDoneClick', ['CompleteProjectGuide', 'OpenDeviceGuide']],
  ['followed before a connection', { fromDevice: true, opensNext: false }, 'onDoneClick', ['CompleteProjectGuide']],
] as const)('tells the project that its guide was %s', async (_, options, button, notices) => {
  const guide = useGuideStore();
  await guide.showProjectGuide(options);
  // Emptied in place, because the messages are collected in this very array; a new one would stay
  // empty.
  told.length = 0;
  tour.buttons[button]();
  expect(names()).toEqual(['completeGuide', 'OpenNotifyListenerEvent', ...notices]);
  expect([guide.hasFullScreenUI, guide.elements.length, stored().type]).toEqual([false, 0, 'project']);
  // A finished project guide isn't lowered to 'home' again.
  guide.setShowGuideStatus('home');
  expect(stored().type).toBe('project');
});

it('puts a place over the control of the project in front, below the strip', async () => {
  const guide = useGuideStore();
  // Not awaited yet: the places are asked for before the first wait, so the question is already in
  // `told` and can be answered while the guide is being set up.
  const running = guide.showProjectGuide();
  const { payload } = told.find(({ payload: asked }) => asked?.element === '#canvasName');
  guide.updatePosition({ origin: payload, result: { left: 10, top: 20, width: 30, height: 40 } });
  // An answer without a size must not overwrite the place found before.
  guide.updatePosition({ origin: payload, result: { left: 0, top: 0, width: 0, height: 0 } });
  await running;
  const place = guide.elements.find(({ id }) => id === 'canvasName');
  // The top of 20 becomes 60, because the page begins 40 pixels below the top of the window.
  expect(place?.style).toEqual({ left: '10px', top: '60px', width: '30px', height: '40px' });
  expect(guide.elements[0]?.id).toBe('fakeTabListElement');
});

it('goes on in the project that the newcomer opens', async () => {
  const guide = useGuideStore();
  guide.welcome();
  await guide.welcomeStart();
  guide.finishHomeGuide();
  // Leaving the home page clears the places but not the stage, so the guide stays due for the
  // project to come.
  expect([guide.elements.length, guide.hasFullScreenUI, guide.projectGuideShow()]).toEqual([0, true, true]);
});

it('ends with the tab that it points at, and goes on in the next project that is ready', async () => {
  const tabs = useTabsStore();
  const tab = (id: string, status: 'loaded' | 'loading') => ({
    id,
    key: 'project',
    name: '',
    isChanged: false,
    status,
  });
  tabs.tabsData = [tab('a', 'loaded'), tab('b', 'loading'), tab('c', 'loaded')];
  tabs.currentTabId = 'a';
  const guide = useGuideStore();
  const { projectMounted } = guideMessages();
  await guide.showProjectGuide();
  // Brings a tab to the front and counts the requests to show the guide again. The places must be
  // gone after each change, as they belonged to the tab before.
  const begins = async (currentTabId: string) => {
    told.length = 0;
    tabs.currentTabId = currentTabId;
    await nextTick();
    expect(guide.elements).toEqual([]);
    return told.filter(({ type }) => type === 'reshowGuide').length;
  };
  // The interrupted guide isn't asked for in the project that is still loading, nor in the two
  // tabs after it.
  expect([await begins('b'), await begins('c'), await begins('home')]).toEqual([0, 0, 0]);
  // Once a project has reported that it is mounted, the next change to a loaded one brings the
  // guide back.
  (projectMounted as () => void)();
  expect(await begins('c')).toBe(1);
  await guide.showProjectGuide();
  // The home tab only interrupts the guide; the project after it takes it up.
  expect([await begins('home'), await begins('a')]).toEqual([0, 1]);
  await guide.showProjectGuide({ fromDevice: true });
  // A guide for a machine ends with its tab instead of waiting, so nothing is asked for and the
  // stage is cleared.
  expect([await begins('c'), guide.hasFullScreenUI]).toEqual([0, false]);
});
