// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import type { ViewportOptions } from '../../contracts';
import { createTestCanvas } from '../../q-canvas/testing/test-canvas';
import { openCanvas } from '../testing/open-canvas';
import { CanvasViewport } from './canvas-viewport';

/**
 * The work area fits 2.5 times into the screen's width and about 2.67 times into its height, so
 * the width sets the limit.
 */
const view = (more: Partial<ViewportOptions> = {}) =>
  new CanvasViewport({ screenWidth: 1000, screenHeight: 800, worldWidth: 400, worldHeight: 300, ...more });

describe('the view', () => {
  // Each row expects scale, x and y. In the first, 400 × 2.25 is 900, which leaves 50 on either
  // side; 300 × 2.25 is 675, which leaves 62.5 above and below. The tiny work area in the last row
  // stops at a scale of 10: 40 by 30 on the screen, starting at 480 and 385.
  it.each([
    ['center', {}, [2.25, 50, 62.5]],
    ['auto', { offsetX: 20, offsetY: 20 }, [2.2, 70, 80]],
    ['width', {}, [2, 100, 80]],
    ['top-left', { offsetX: 20, offsetY: 30 }, [2.2, 20, 30]],
    ['center', { worldWidth: 4, worldHeight: 3 }, [10, 480, 385]],
  ])('fits the work area by "%s" with %j', (align, options, expected) => {
    const viewport = view(options);
    viewport.align(align);
    [viewport.scaled, viewport.x, viewport.y].forEach((value, i) => expect(value).toBeCloseTo(expected[i], 6));
  });

  it('follows the wheel over its own picture, not over those of panels', () => {
    const holder = document.body.appendChild(document.createElement('div'));
    // The first canvas goes into the viewport's holder, the second beside it into the body.
    const [own, thumbnail] = [holder, document.body].map(place => place.appendChild(document.createElement('canvas')));
    const viewport = view({ view: holder });
    const { y } = viewport;
    const turn = (place: HTMLElement) => {
      place.dispatchEvent(new WheelEvent('wheel', { deltaY: 50, bubbles: true }));
      return viewport.y - y;
    };
    // turn gives the whole movement since the start, so a reaction to the thumbnail would show in
    // both numbers.
    expect([turn(thumbnail), turn(own)]).toEqual([0, -50]);
  });

  it('goes sideways with the wheel while Shift is held', () => {
    const holder = document.body.appendChild(document.createElement('div'));
    const own = holder.appendChild(document.createElement('canvas'));
    const viewport = view({ view: holder });
    const { x, y } = viewport;
    const wheel = new WheelEvent('wheel', { deltaY: 50, bubbles: true });
    // The test page's event doesn't take it.
    own.dispatchEvent(Object.assign(wheel, { shiftKey: true }));
    expect([viewport.x - x, viewport.y - y]).toEqual([-50, 0]);
  });

  it('brings elements to the middle, and does nothing without any', () => {
    const { canvas } = openCanvas();
    const { viewport } = canvas;
    const zoomed = vi.fn();
    // Listening starts before the empty call, so a zoom caused by it would be caught.
    viewport.on('zoomed', zoomed);
    viewport.focusDisplay([]);
    expect(zoomed).not.toHaveBeenCalled();
    const shape = { type: 'RECT', x: 300, y: 200, width: 40, height: 30, scale: { x: 1, y: 1 } };
    canvas.importDisplayJSON([{ ...shape, id: 'a' }]);
    viewport.focusDisplay(viewport.getInteractiveElements());
    const { center, width } = viewport.getGroupBounds(viewport.getInteractiveElements());
    // The shape is 40 wide and ends up 400 wide, ten times its size.
    expect([center.x, center.y, width].map(Math.round)).toEqual([400, 300, 400]);
  });

  // Expected are x, y, width and height. At 90 and 270 degrees the 200 by 100 picture takes up 100
  // by 200 and must still touch its corner: in the last row 300 + 100 reaches the right edge at
  // 400.
  it.each([
    ['topLeft', 0, [0, 0, 200, 100]],
    ['topLeft', 90, [0, 0, 100, 200]],
    ['bottomRight', 0, [200, 200, 200, 100]],
    ['topRight', 270, [300, 0, 100, 200]],
  ])('lays the picture of the bed into the corner "%s", turned by %d', (align, angle, expected) => {
    const { canvas } = openCanvas();
    const picture = Object.assign(document.createElement('canvas'), { width: 40, height: 20 });
    canvas.updateBackdrop({ align, angle, width: 200, height: 100 }, picture);
    const { x, y, width, height } = canvas.viewport.getGroupBounds([canvas.viewport.backgroundSprite as never], true);
    [x, y, width, height].forEach((value, i) => expect(value).toBeCloseTo(expected[i], 6));
  });
});

it('keeps the central axis over its place in the work area', () => {
  const canvas = createTestCanvas();
  expect(canvas.centralAxisPosition).toBe(0);
  // Creating the axis twice must leave a single one, at the later place.
  canvas.createCentralAxis(10);
  canvas.createCentralAxis(50);
  canvas.viewport.scale.set(2);
  // The scale was set directly, so the test sends the event itself. The axis then stands at 50 × 2
  // = 100, while its place in the work area stays 50.
  canvas.viewport.emit('zoomed', {});
  const axes = () => canvas.app.stage.children.filter(({ name }) => name === 'CENTRAL_AXIS');
  expect([axes().length, axes()[0]?.x, canvas.centralAxisPosition]).toEqual([1, 100, 50]);
  canvas.destroyCentralAxis();
  expect([axes().length, canvas.centralAxisPosition]).toEqual([0, 0]);
});
