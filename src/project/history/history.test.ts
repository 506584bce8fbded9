// @vitest-environment happy-dom
import { omit } from 'lodash-es';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { BitmapElement } from '@/canvas/model/bitmap';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import { getMaskObject } from '@/canvas/model/masks';
import type { ElementRecord } from '@/canvas/model/record';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import type { VectorPlugin } from '@/canvas/tools/vector/vector-plugin';
import { transformRect } from '@/geometry/points-and-rects';
import { Rectangle } from '@/geometry/rectangle';
import { IndexedDBWrapper } from '@/platform/shared-database';
import { QCanvasManager } from '../canvases/registry';
import type { EditorStore } from '../stores/editor-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { LASTING, RandomHand } from '../testing/random-hand';
import type { OperationRecord } from './history-manager';
import { useDeviceOperation } from './material-operation';
import { useModeOperation } from './mode-operation';
import { useOperationStore } from './operation-store';
import { useParameterPanelOperation } from './parameter-operation';
import { inRandomRounds, limitOf } from '../../../tests/helpers/random';

const NUMBERS = ['x', 'y', 'offsetX', 'offsetY', 'angle', 'width', 'height'] as const;
const WORDS = ['id', 'type', 'text', 'isFill', 'visible', 'enableTransform', 'layerTag'] as const;

/** Pictures of a canvas, and jobs, take the elements as the list has them. */
function expectDrawnInOrder(editor: EditorStore): void {
  for (const { id } of editor.canvasList) {
    const orders = QCanvasManager.getCanvas(id)!
      .getInteractiveElements()
      .map(({ zOrder }) => zOrder);
    expect(orders).toEqual([...orders].sort((one, other) => one - other));
  }
}

/** Everything that people would miss of an element. */
function seen(record: ElementRecord): object {
  const { mask, groupTag, zOrder } = record;
  const box = Object.fromEntries(NUMBERS.map(key => [key, Math.round((record[key] ?? 0) * 100) / 100 + 0]));
  const words = Object.fromEntries(WORDS.map(key => [key, record[key] as unknown]));
  return {
    ...words,
    ...box,
    zOrder,
    isGrouped: String(groupTag).startsWith('g-'),
    mask: mask ? { ...seen(mask), zOrder: 0 } : null,
  };
}

const recordsOf = (editor: EditorStore): ElementRecord[] =>
  editor.canvasIds.flatMap(id => QCanvasManager.getCanvas(id)!.exportCanvasProjectJSON().displays);

const contentOf = (editor: EditorStore) =>
  editor.canvasList
    .filter(({ hidden }) => !hidden)
    .map(({ id, title }) => ({
      title,
      displays: QCanvasManager.getCanvas(id)!
        .exportCanvasProjectJSON()
        .displays.sort((one, other) => one.zOrder! - other.zOrder!)
        .map(seen),
    }));

let editor: EditorStore;
beforeEach(async () => {
  editor = await openEditor();
});

describe('the history of a project', () => {
  it(
    'leads back and forth over hundreds of steps on three canvases',
    () =>
      inRandomRounds({ seed: 7, rounds: 1 }, async random => {
        editor = await openEditor();
        const history = useOperationStore();
        await editor.editorAddCanvas();
        await editor.editorAddCanvas();
        const start = contentOf(editor);
        const startStack = history.stackPointer;
        let next = 0;
        for (let step = 0; step < 500; step++) {
          const canvas = editor.canvas!;
          const ids = canvas.getInteractiveElements().map(({ id }) => id);
          const kind = random.next();
          if (kind < 0.1) editor.actionChangeCanvas(random.pick(editor.canvasIds));
          else if (kind < 0.45 || ids.length < 3)
            canvas.importDisplayJSON([rectangle(`r${next++}`, { x: random.next() * 300, y: random.next() * 200 })], {
              createNewID: false,
            });
          else {
            canvas.selectSpecDisplays([random.pick(ids), random.pick(ids)]);
            if (kind < 0.65) await editor.updateDisplayAttr({ x: random.next() * 300 });
            else if (kind < 0.75) await editor.updateDisplayAttr({ angle: random.next() * 90 });
            else if (kind < 0.82) editor.createGroup();
            else if (kind < 0.9) editor.layerOperation(random.pick(['TOP', 'END', 'UP', 'DOWN']));
            else editor.editorDeleteSelected();
          }
        }
        const end = contentOf(editor);
        const steps = history.stackPointer - startStack;
        expect(steps).toBeGreaterThan(300);

        // One after the other at first, to look at each.
        for (let back = 0; back < 50; back++) {
          await history.undo();
          expectDrawnInOrder(editor);
        }
        await Promise.all(Array.from({ length: steps - 50 }, () => history.undo()));
        expect(contentOf(editor)).toEqual(start);
        await Promise.all(Array.from({ length: steps }, () => history.redo()));
        expect(contentOf(editor)).toEqual(end);
      }),
    limitOf(),
  );

  it('brings back a deleted canvas with all that was on it', async () => {
    const { id } = await editor.editorAddCanvas();
    editor.canvas!.importDisplayJSON([rectangle('kept')], { createNewID: false });
    const before = contentOf(editor);
    await editor.editorRemoveCanvas({ id });
    expect(contentOf(editor)).toHaveLength(1);
    await useOperationStore().undo();
    expect(contentOf(editor)).toEqual(before);
  });

  it('hides an added canvas, and deletes it for good when something else is done', async () => {
    const first = editor.currentId;
    const { id } = await editor.editorAddCanvas();
    const history = useOperationStore();
    await history.undo();
    // The switch to the new canvas belongs to its addition.
    expect(editor.currentId).toBe(first);
    expect(QCanvasManager.getCanvas(id)).toBeDefined();
    editor.canvas!.importDisplayJSON([rectangle('other')]);
    expect(QCanvasManager.getCanvas(id)).toBeUndefined();
    expect(history.enableRedo).toBe(false);
  });

  it('stays where it is while the canvas refuses, and passes over a step that throws', async () => {
    const history = useOperationStore();
    const canvas = editor.canvas!;
    canvas.importDisplayJSON([rectangle('a')], { createNewID: false });
    const refuse = vi.spyOn(canvas, 'cancelMaskEditing').mockReturnValueOnce(true);
    await history.undo();
    expect(history.stackPointer).toBe(1);
    expect(refuse).toHaveBeenCalledOnce();

    history.push({
      opeName: 'broken',
      sourceType: 'MODE',
      actionType: 'DATA_CHANGE',
      canvasInfo: { id: '' },
      objectInfoList: [],
      undo: () => {
        throw new Error('broken');
      },
      redo: () => {},
    });
    await Promise.all([history.undo(), history.undo()]);
    expect(canvas.getInteractiveElements()).toHaveLength(0);
    expect(history.enableUndo).toBe(false);
  });

  it('has undone a step before the next press is heard', async () => {
    const { canvas } = editor;
    canvas!.importDisplayJSON([rectangle('a')]);
    await new Promise(resolve => setTimeout(resolve, 60));
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    void useOperationStore().undo();
    await vi.advanceTimersByTimeAsync(0);
    expect(canvas!.getInteractiveElements()).toHaveLength(1);
    window.dispatchEvent(new Event('keydown'));
    await vi.advanceTimersByTimeAsync(0);
    expect(canvas!.getInteractiveElements()).toHaveLength(0);
    vi.useRealTimers();
  });

  it('goes on after a step that can’t even be prepared', async () => {
    const history = useOperationStore();
    editor.canvas!.importDisplayJSON([rectangle('a')]);
    vi.spyOn(editor.canvas!.transformer, 'endDrag').mockImplementationOnce(() => {
      throw new Error('broken');
    });
    await expect(history.undo()).rejects.toThrow('broken');
    await history.undo();
    expect(editor.canvas!.getInteractiveElements()).toHaveLength(0);
  });

  it('gives back parameters that were 0 or false', async () => {
    const before = { materialType: 'customize', power: 0, isFill: false };
    const dataSource = { projectData: new Map(), elements: [{ id: 'a' }], getProcessDataValues: () => before };
    const applied: unknown[] = [];
    const apply = (key: string, value: unknown) => applied.push([key, value]);
    const form = { dataSource: dataSource as never, values: before, apply };
    const effectValues = { isFill: true };
    await useParameterPanelOperation().formatRecordHistory({ ...form, key: 'power', value: 80, effectValues });
    await useModeOperation().formatRecordHistory({ ...form, key: 'isFill', value: true });
    await useOperationStore().undo();
    await useOperationStore().undo();
    expect(applied).toEqual([
      ['isFill', false],
      ['power', 0],
    ]);
  });

  it('forgets parameter steps when the machine changes, and maps their processing types', () => {
    const history = useOperationStore();
    const record = (sourceType: string, keyName: string, preValue: unknown, curValue: unknown) => ({
      opeName: keyName,
      sourceType,
      actionType: 'DATA_CHANGE',
      canvasInfo: { id: '' },
      objectInfoList: [],
      keyName,
      preValue,
      curValue,
      undo: () => {},
      redo: () => {},
    });
    const type = history.push(record('PROCESS_DATA', 'processingType', 'ACTIVE_PRESS', 'INTAGLIO') as never)!;
    history.push(record('PROCESS_DATA', 'power', 1, 2) as never);
    history.push(record('CANVAS', 'title', 'a', 'b') as never);
    history.clearCustomHistory('SWITCH_DEVICE');
    expect(history.operationStack.map(({ keyName }) => keyName)).toEqual(['processingType', 'title']);
    expect(history.find(type)).toMatchObject({ preValue: 'VECTOR_ENGRAVING', curValue: 'FILL_VECTOR_ENGRAVING' });
    expect(history.isStackPointerTop).toBe(true);
  });
});

describe('undo in the middle of edits', () => {
  beforeEach(() => {
    vi.useFakeTimers();
    // Where no copy can be written, each project that a round has left goes on trying.
    vi.spyOn(IndexedDBWrapper.prototype, 'run').mockImplementation(async operations => operations.map(() => undefined));
    // Without a renderer there are no pixels: what shows of a picture is where its mask's box lies on it.
    vi.spyOn(BitmapElement.prototype, 'getMaskedLocalBounds').mockImplementation(function (this: BitmapElement) {
      const mask = getMaskObject(this);
      if (!mask) return null;
      const box = transformRect(mask.getLocalBounds().clone(), getMatrixWithin(mask, this));
      const [left, top] = [Math.max(0, box.x), Math.max(0, box.y)];
      const width = Math.min(this.contentWidth, box.x + box.width) - left;
      const height = Math.min(this.contentHeight, box.y + box.height) - top;
      return new Rectangle(left, top, Math.max(0, width), Math.max(0, height));
    });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  /** Panels, the caret and what is typed follow within a second. */
  async function inTime<Result>(action: () => Result): Promise<Awaited<Result>> {
    const done = Promise.resolve(action());
    await vi.advanceTimersByTimeAsync(1000);
    return done;
  }

  it.each([
    ['contours', 'COMPOUND_PATH_EDIT', ({ canvas }: EditorStore) => canvas!.getSelectionActiveTargets().slice(0, 1)],
    ['nodes', 'VECTOR_EDITOR', undefined],
  ])('brings %s back with what is noted on them, also after the edit has ended', async (_what, name, find) => {
    editor = await inTime(openEditor);
    const { canvas } = editor;
    const history = useOperationStore();
    const dPath = 'M0,0L30,0L30,20ZM40,0L60,0L60,20Z';
    await inTime(() => canvas!.importDisplayJSON([{ ...LASTING, type: 'PATH', dPath, layerTag: '#00befe' }]));
    const notes = () => canvas!.exportCanvasJSON()[0].customData as unknown;
    const [target] = canvas!.getInteractiveElements();
    canvas!.updateSubEditMode(name, { target, display: target.id });
    const mode = canvas!.modeManager.curSubEditMode!;
    if (find) mode.setSelected(find(editor));
    else {
      const { path, vectorOperator } = mode.curPlugin as VectorPlugin;
      vectorOperator.select([...path.nodes()].slice(0, 3).map(({ value }) => value.id));
    }
    await inTime(() => mode.removeSelected());
    await inTime(() => editor.exitCanvasAllEditing());
    expect(notes()).toEqual({ leadLines: [] });
    await inTime(() => history.undo());
    await inTime(() => history.undo());
    await inTime(() => editor.exitCanvasAllEditing());
    expect(notes()).toMatchObject({ leadLines: [{ id: 'line' }] });
  });

  it.each([
    [
      'contours',
      'COMPOUND_PATH_EDIT',
      async ({ canvas, updateDisplayAttr }: EditorStore) => {
        canvas!.modeManager.curSubEditMode!.setSelected(canvas!.getSelectionActiveTargets());
        await updateDisplayAttr({ width: 90 });
      },
    ],
    [
      'nodes',
      'VECTOR_EDITOR',
      ({ canvas }: EditorStore) => {
        const plugin = canvas!.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
        const nodes = [...plugin.path.nodes()].map(({ value }) => value.id);
        for (const id of [nodes[0], nodes[4]]) {
          plugin.vectorOperator.select([id]);
          plugin.translateSelected({ x: -20, y: -15 });
        }
        plugin.vectorOperator.select(nodes);
      },
    ],
  ])('finds what is noted on %s that were reshaped before they were moved far away', async (_what, name, reshape) => {
    editor = await inTime(openEditor);
    const canvas = editor.canvas!;
    const dPath = 'M0,0L30,0L30,20ZM40,0L60,0L60,20Z';
    await inTime(() => canvas.importDisplayJSON([{ ...LASTING, type: 'PATH', dPath, layerTag: '#00befe' }]));
    const [target] = canvas.getInteractiveElements();
    canvas.updateSubEditMode(name, { target, display: target.id });
    await inTime(() => reshape(editor));
    await inTime(() => canvas.translateSelected({ x: 400, y: 0 }));
    await inTime(() => editor.exitCanvasAllEditing());
    const [record] = canvas.exportCanvasJSON();
    expect(record.x).toBeGreaterThan(300);
    expect(record.customData).toEqual(LASTING.customData);
  });

  it('leads back to every state and forth again, whichever edit is left and when', () =>
    inRandomRounds({ seed: 7, rounds: 25 }, async random => {
      // Spies remember whom they were called for: all pictures of all rounds.
      vi.clearAllMocks();
      editor = await inTime(openEditor);
      Object.assign(TextGlyphs, { preloadFontAndGlyphs: async () => {}, measureText: () => BUILT_IN_GLYPHS });
      const history = useOperationStore();
      const hand = new RandomHand(editor, random);
      const done: string[] = [];
      await inTime(() => editor.editorAddCanvas());
      for (const add of ['add a rectangle', 'add a text', 'add a picture', 'add a path', 'add a picture'])
        await hand.actions[add]();

      const start = history.stackPointer;
      const states = new Map<OperationRecord | undefined, unknown>();
      /** The same step on top means the same drawing, whichever way led there. */
      const compare = async () => {
        // What is being done to a mask is no step yet.
        if (hand.canvas.bitmapMaskEditing) return;
        const top = history.operationStack[history.stackPointer - 1];
        const now = contentOf(editor);
        const { lasting } = hand;
        for (const record of recordsOf(editor))
          expect(record, done.join(', ')).toMatchObject(record.isCompoundPath ? lasting : omit(lasting, 'fillRule'));
        if (states.has(top)) expect(now, done.join(', ')).toEqual(states.get(top));
        else states.set(top, now);
      };
      await compare();
      const act = async (name: string, action: () => unknown) => {
        done.push(name);
        const isChanging = Boolean(hand.canvas.bitmapMaskEditing);
        const { length } = history.operationStack;
        await inTime(action);
        // Who only looks at what undo has opened again, and leaves it, loses nothing.
        if (name === 'leave' && !isChanging)
          expect(history.operationStack.length, done.join(', ')).toBeGreaterThanOrEqual(length);
        await compare();
      };
      const undo = () => act('undo', () => history.stackPointer > start && history.undo());
      const redo = () => act('redo', () => history.redo());
      const some = async (step: () => Promise<void>) => {
        for (let left = random.below(6); left >= 0; left--) await step();
      };
      const ways: Record<string, () => Promise<void>> = {
        undo: () => some(undo),
        redo: () => some(redo),
        async 'look back'() {
          for (let left = 12; left > 0 && !hand.canvas.subEditMode; left--) await undo();
          for (let left = random.below(4); left > 0 && hand.canvas.subEditMode; left--)
            await (random.chance(0.7) ? undo() : redo());
          await act('leave', hand.actions.leave);
          while (random.chance(0.8) && history.enableRedo) await redo();
        },
        'change the machine': () => act('change the machine', () => useDeviceOperation().clearDeviceHistory()),
      };

      const names = [...Object.keys(hand.actions), ...Object.keys(ways), 'undo', 'look back'];
      for (let step = 0; step < 80; step++) {
        const name = random.pick(names);
        await (ways[name]?.() ?? act(name, hand.actions[name]));
      }
      await act('leave', hand.actions.leave);
      while (history.enableRedo) await redo();
      while (history.stackPointer > start) await undo();
      while (history.enableRedo) await redo();
    }));
});
