/*
 * Checks, through a test canvas and a fake plug-in, how plug-ins are registered, how their
 * requests are answered, and which lines the grid draws. Before each test a new canvas gets the
 * plug-in, two shapes `a` and `b`, and an empty selection. A request leaves the plug-in as an
 * event, the canvas relays it, and the answer comes back on the same plug-in within the same call,
 * so the tests need no waiting. The grid tests build `GridPlugin` directly and need no canvas of
 * their own.
 */
import EventEmitter from 'eventemitter3';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { CanvasRequest, PluginMessage } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, DISPLAY_CONTAINER, OBJECT_ACTION, SELECTION_ACTION, VIEW_ACTION } from '../enums';
import { GridPlugin } from '../plugins/grid-plugin';
import { SceneNode } from '../scene';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/**
 * Stands in for a real plug-in: `init` and `destroy` are spies, and `heard` keeps what arrives
 * through `onMessage`, apart from answers that come as events.
 */
class Plugin extends EventEmitter {
  readonly heard: PluginMessage[] = [];
  destroy = vi.fn();
  init = vi.fn();
  constructor(readonly name: string) {
    super();
  }
  onMessage(message: PluginMessage) {
    this.heard.push(message);
  }
  /** Asks as plug-ins do: the answer is there when `emit` returns. */
  ask(eventName: string, data?: unknown): PluginMessage | undefined {
    let answer: PluginMessage | undefined;
    // Listening has to begin before the request goes out, as the answer arrives during `emit`;
    // without an answer the result stays undefined.
    this.once(MESSAGE_TO_PLUGIN, reply => (answer = reply));
    this.emit(MESSAGE_TO_MAIN, { eventName, data, source: this.name } satisfies CanvasRequest);
    // Drops the unused `once` listener of an unanswered request, which would otherwise take the
    // next answer. The relay that registration put on this event goes too; requests travel on the
    // other event and still arrive.
    this.removeAllListeners(MESSAGE_TO_PLUGIN);
    return answer;
  }
}

let canvas: QCanvas;
let plugin: Plugin;
beforeEach(() => {
  canvas = createTestCanvas();
  plugin = new Plugin('asking');
  canvas.registerPlugin(plugin);
  canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b', { x: 50 })]);
  // Tests below expect `[]` as the selection at the start.
  canvas.clearSelected();
});

describe('plug-ins', () => {
  it('are registered once a name, and take their displays along', () => {
    const [onStage, inBackground, inViewport] = [new SceneNode(), new SceneNode(), new SceneNode()];
    const drawing = Object.assign(new Plugin('drawing'), {
      initStageDisplay: () => onStage,
      initViewportDisplay: () => ({ display: inBackground, targetContainer: 'bgLayer' }),
    });
    canvas.registerPlugin(drawing);
    // The second call finds the name taken and returns before `init`, hence one call in all.
    canvas.registerPlugin(drawing);
    expect(drawing.init).toHaveBeenCalledOnce();
    expect(onStage.parent).toBe(canvas.app.stage);
    expect(inBackground.parent).toBe(canvas.viewport.bgLayer);
    canvas.registerPlugin(Object.assign(new Plugin('other'), { initViewportDisplay: () => inViewport }));
    expect(inViewport.parent).toBe(canvas.viewport);

    canvas.unRegisterPlugin(drawing);
    expect(drawing.destroy).toHaveBeenCalledOnce();
    // The third node belongs to `other`, which is still registered, so it must survive.
    expect([onStage.destroyed, inBackground.destroyed, inViewport.destroyed]).toEqual([true, true, false]);
    expect(canvas.getPluginByName('drawing')).toBeUndefined();
  });
});

describe('requests', () => {
  it('are answered before the sender goes on', () => {
    expect(plugin.ask(OBJECT_ACTION.QUERY, { targets: ['b'] })!.result.getKey('b')[0].id).toBe('b');
    expect(plugin.ask(SELECTION_ACTION.CUR_SELECT_ELES)!.result).toEqual([]);
    // Without a point there is still an answer, with null as its result; no answer at all would
    // fail here.
    expect(plugin.ask(OBJECT_ACTION.HIT_PATH_ON_POINT, {})).toMatchObject({ result: null });
  });

  it('reach only the plug-ins they name, though all see the answer pass', () => {
    const other = new Plugin('other');
    canvas.registerPlugin(other);
    const direct = vi.fn();
    other.on(MESSAGE_TO_PLUGIN, direct);
    plugin.ask(SELECTION_ACTION.CUR_SELECT_ELES);
    expect(direct).not.toHaveBeenCalled();
    expect(other.heard.filter(({ eventName }) => eventName === SELECTION_ACTION.CUR_SELECT_ELES)).toHaveLength(1);
  });

  it('that fail or are unknown stop nothing', () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(plugin.ask(VIEW_ACTION.ADD_CHILD, { type: 'elsewhere', objs: [] })).toBeUndefined();
    expect(logged).toHaveBeenCalledOnce();
    // Each plain object inherits a `constructor`, so a lookup that took inherited names would find
    // a function for this request.
    expect(plugin.ask('constructor')).toBeUndefined();
    expect(plugin.ask(SELECTION_ACTION.CUR_SELECT_ELES)).toBeDefined();
    logged.mockRestore();
  });

  it('make elements, add them and take them away', () => {
    const request = { params: { type: 'RECT', options: shapeRecord('new') }, withLayerTag: true };
    const { result: element } = plugin.ask(OBJECT_ACTION.CREATE, request)!;
    plugin.ask(VIEW_ACTION.ADD_CHILD, { type: DISPLAY_CONTAINER.TEMP_LAYER, objs: [element] });
    expect(element.parent).toBe(canvas.tempLayer);
    plugin.ask(VIEW_ACTION.REMOVE_CHILD, { type: DISPLAY_CONTAINER.TEMP_LAYER, objs: [element] });
    // Taking away is not destroying: the same element goes into the viewport next.
    expect(element.destroyed).toBe(false);
    plugin.ask(VIEW_ACTION.ADD_CHILD, { type: DISPLAY_CONTAINER.VIEWPORT, objs: [element] });
    plugin.ask(OBJECT_ACTION.DESTROY, { objs: [element] });
    expect(canvas.getElementById('new')).toBeUndefined();
  });

  it('fade all elements but the ones being edited', () => {
    plugin.ask(VIEW_ACTION.DISPLAY_LAYER_TRANSLUCENT, { translucent: true, excludes: ['a'] });
    expect(canvas.getInteractiveElements().map(({ alpha }) => alpha)).toEqual([1, 0.3]);
  });
});

describe('the grid', () => {
  const lines = (grid: GridPlugin) => grid.grid.graphicsData.length;

  it('draws no line on its edges and none for cells without a size', () => {
    const major = { cellSize: 0, cellSize2: 100 };
    expect(lines(new GridPlugin({ width: 400, height: 300, ...major }))).toBeGreaterThan(0);
    // Lines run from edge to edge, so they span the full 400 by 300. In a grid of 50 by 50 no cell
    // of 100 fits, and nothing is drawn.
    const { minX, maxX, minY, maxY } = new GridPlugin({ width: 400, height: 300, ...major }).grid.contentBounds;
    expect([minX, minY, maxX, maxY]).toEqual([0, 0, 400, 300]);
    expect(lines(new GridPlugin({ width: 50, height: 50, ...major }))).toBe(0);
  });

  // In millimetres, step 100 gives cells of 10, but 500 gives 100 and not 50. In inches the cell
  // doesn't go below one inch here: steps 10 and 1 both give 25.4.
  it.each([
    ['mm', 1, 10, 1],
    ['mm', 1, 100, 10],
    ['mm', 1, 500, 100],
    ['mm', 1, 1, 0.1],
    ['in', 25.4, 100, 254],
    ['in', 25.4, 10, 25.4],
    ['in', 25.4, 1, 25.4],
  ])('has lines where the rulers have marks, in %s of %s mm at step %d', (unit, pixelPerUnit, step, cellSize) => {
    const grid = new GridPlugin({});
    grid.updateConfig({ unit, pixelPerUnit });
    expect(grid.getCellSizes(step)).toEqual({ cellSize, cellSize2: cellSize * 10 });
  });
});
