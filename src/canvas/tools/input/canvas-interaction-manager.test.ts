// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { SceneNode } from '../../scene';
import { CanvasInteractionManager } from './canvas-interaction-manager';

afterEach(() => document.body.replaceChildren());

it('leaves the second half of a double click that began beside the canvas alone', () => {
  const [view, menu] = ['canvas', 'menu'].map(name => document.body.appendChild(document.createElement(name)));
  const manager = new CanvasInteractionManager();
  const root = (manager.root = new SceneNode());
  const heard: string[] = [];
  for (const name of ['pointerdown', 'pointerup'] as const) root.on(name, () => heard.push(name));
  manager.attach(view);
  const click = (target: HTMLElement, clientX = 100) => {
    for (const type of ['pointerdown', 'pointerup'])
      target.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, pointerType: 'mouse', bubbles: true }));
    return heard.splice(0);
  };
  const whole = ['pointerdown', 'pointerup'];
  // An entry has closed its menu by the first click.
  expect([click(menu), click(view), click(view)]).toEqual([[], [], []]);
  // Whoever presses elsewhere means the canvas, and so does a double click of its own.
  expect([click(menu), click(view, 140), click(view, 140)]).toEqual([[], whole, whole]);
  manager.destroy();
});
