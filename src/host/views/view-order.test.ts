import { expect, it } from 'vitest';
import { getViewBounds } from './bounds';
import { findFront, orderViews, type Layer } from './view-order';

const size = { width: 1200, height: 800 };
let raised = 0;
const view = (name: string, layer: Layer, place = name) => ({
  name,
  layer,
  raised: ++raised,
  isVisible: true,
  bounds: getViewBounds(place, size) ?? { x: 300, y: 100, width: 400, height: 300 },
});
const inOrder = (views: ReturnType<typeof view>[]) => {
  const order = [...orderViews(views)].sort(([, one], [, other]) => one.level - other.level);
  return order.map(([{ name }, { isCovered }]) => (isCovered ? `(${name})` : name));
};

it('shows one page, with the strip above and what floats over it', () => {
  const strip = view('common', 'strip');
  const camera = view('camera', 'floating');
  expect(inOrder([strip, camera, view('home', 'page'), view('project', 'page')])).toEqual([
    '(home)',
    'project',
    'camera',
    'common',
  ]);
});

it('keeps a question of the tab bar in front, whichever page is raised after it', () => {
  const question = view('common', 'dialogs', 'common_max');
  const messages = view('messages', 'messages', 'message_size');
  expect(inOrder([question, messages, view('home', 'page')])).toEqual(['(home)', '(messages)', 'common']);
});

it('does not count a view that is hidden', () => {
  const launch = { ...view('launch', 'screen', 'common_max'), isVisible: false };
  expect(inOrder([launch, view('home', 'page')])).toEqual(['home', '(launch)']);
});

it('gives the keyboard to what came last, but to the strip and to messages only with the whole window', () => {
  const camera = view('camera', 'floating');
  const project = view('project', 'page');
  const cards = view('message', 'messages', 'message_size');
  const views = [project, camera, view('common', 'strip'), cards];
  const front = () => findFront(orderViews(views))?.name;
  expect(front()).toBe('project');
  camera.raised = ++raised;
  expect(front()).toBe('camera');
  cards.bounds = getViewBounds('message_max', size)!;
  expect(front()).toBe('message');
  views.push(view('launch', 'screen', 'common_max'));
  expect(front()).toBe('launch');
});
