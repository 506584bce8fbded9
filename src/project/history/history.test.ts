// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { QCanvasManager } from '../canvases/registry';
import type { EditorStore } from '../stores/editor-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { useModeOperation } from './mode-operation';
import { useOperationStore } from './operation-store';
import { useParameterPanelOperation } from './parameter-operation';
import { inRandomRounds } from '../../../tests/helpers/random';

/** Everything that people would miss, by canvas. */
const contentOf = (editor: EditorStore) =>
  editor.canvasList
    .filter(({ hidden }) => !hidden)
    .map(({ id, title }) => ({
      title,
      displays: QCanvasManager.getCanvas(id)!
        .exportCanvasProjectJSON()
        .displays.map(({ id: element, x, y, angle, width, height, zOrder, groupTag }) => ({
          element,
          zOrder,
          isGrouped: String(groupTag).startsWith('g-'),
          place: [x, y, angle, width, height].map(value => Math.round((value ?? 0) * 100) / 100),
        })),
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

        await Promise.all(Array.from({ length: steps }, () => history.undo()));
        expect(contentOf(editor)).toEqual(start);
        await Promise.all(Array.from({ length: steps }, () => history.redo()));
        expect(contentOf(editor)).toEqual(end);
      }),
    120_000,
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

  it('gives back parameters that were 0 or false', async () => {
    const before = { materialType: 'customize', power: 0, isFill: false };
    const dataSource = { projectData: new Map(), elements: [{ id: 'a' }], getProcessDataValues: () => before };
    const applied: unknown[] = [];
    const apply = (key: string, value: unknown) => applied.push([key, value]);
    await useParameterPanelOperation().formatRecordHistory(before, dataSource as never, 'power', 80, apply, {
      isFill: true,
    });
    await useModeOperation().formatRecordHistory(dataSource as never, before, 'isFill', true, apply);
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
