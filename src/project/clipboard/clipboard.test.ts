// @vitest-environment happy-dom
import { host, messages } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { messageStore } from '@/platform/message-store';
import { QCanvasManager } from '../canvases/registry';
import { fontManager } from '../fonts';
import { useOperationStore } from '../history/operation-store';
import type { EditorStore } from '../stores/editor-store';
import { useImportStore } from '../stores/import-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { readContentRecord } from './content-record';
import { hearOfCopy } from './copies-elsewhere';
import { renderClipboardData, renderClipboardText } from './render-clipboard';
import { generateKVXHtmlString, KVX_EDITOR_TEXT_EDIT, QClipboard } from './q-clipboard';

let clipboard: { types: string[]; getType(type: string): Promise<Blob> }[];
let editor: EditorStore;
let isDenied = false;

class Item {
  constructor(private readonly parts: Record<string, Blob>) {}
  get types() {
    return Object.keys(this.parts);
  }
  getType = async (type: string) => this.parts[type];
}

beforeEach(async () => {
  clipboard = [];
  isDenied = false;
  messages.length = 0;
  host.answer = () => undefined;
  vi.stubGlobal('ClipboardItem', Item);
  Object.defineProperty(navigator, 'clipboard', {
    configurable: true,
    value: {
      write: async (items: typeof clipboard) => {
        if (isDenied) throw new Error('denied');
        clipboard = items;
      },
      read: async () => clipboard,
      writeText: async (text: string) => (clipboard = [new Item({ 'text/plain': new Blob([text]) })]),
    },
  });
  editor = await openEditor();
});

const paste = async () => {
  const before = QCanvasManager.canvas!.getInteractiveElements().length;
  await editor.editorPaste();
  await vi.waitFor(() => expect(QCanvasManager.canvas!.getInteractiveElements().length).toBeGreaterThan(before));
};
const places = () =>
  QCanvasManager.canvas!.exportCanvasJSON()
    .map(({ x }) => Math.round(x!))
    .sort((one, other) => one - other);

const draw = (...ids: string[]) => {
  const canvas = QCanvasManager.canvas!;
  canvas.importDisplayJSON(
    ids.map(id => rectangle(id)),
    { createNewID: false },
  );
  canvas.selectSpecDisplays(ids);
};

describe('copy and paste', () => {
  it('puts each copy a step further, and into another canvas where it was', async () => {
    draw('a');
    await editor.editorCopy({ type: 'menu' });
    await paste();
    await paste();
    expect(places()).toEqual([10, 14, 18]);
    await editor.editorAddCanvas();
    await paste();
    expect(places()).toEqual([10]);
  });

  it('puts the copy of a contour beside it, too', async () => {
    const canvas = QCanvasManager.canvas!;
    const dPath = 'M0 0H60V60H0ZM20 20H40V40H20Z';
    canvas.importDisplayJSON([{ id: 'frame', type: 'PATH', dPath, x: 10, y: 10 }], { createNewID: false });
    canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'frame' });
    const contours = () => canvas.getInteractiveElements({ scope: 'tempLayer' }).filter(({ id }) => id !== 'frame');
    canvas.selected = [contours()[1]];
    await editor.editorCopy();
    await editor.editorPaste();
    await vi.waitFor(() => expect(contours()).toHaveLength(3));
    expect(contours().map(contour => Math.round(canvas.getDisplaysBounds([contour]).x))).toEqual([10, 30, 34]);
  });

  it('pastes what was copied a moment ago, though the clipboard is still taking it', async () => {
    draw('a');
    void editor.editorCopy();
    await paste();
    expect(places()).toEqual([10, 14]);
  });

  it('lets those who undo at once wait for the paste, which is the last step then', async () => {
    draw('a');
    void editor.editorCopy();
    void editor.editorPaste();
    await editor.changesEnd();
    expect(places()).toEqual([10, 14]);
    expect(editor.changesEnd()).toBeUndefined();
    await useOperationStore().undo();
    expect(places()).toEqual([10]);
  });

  it('pastes after a step that was to be undone before', async () => {
    draw('a');
    await editor.editorCopy();
    await paste();
    const undone = useOperationStore().undo();
    await editor.editorPaste();
    await undone;
    expect(places()).toEqual([10, 18]);
  });

  it('lets them wait for a cut, too', async () => {
    draw('a', 'b');
    QCanvasManager.canvas!.selectSpecDisplays(['b']);
    void editor.editorCut();
    await editor.changesEnd();
    expect(places()).toHaveLength(1);
    await useOperationStore().undo();
    expect(places()).toHaveLength(2);
  });

  it('takes over what another view has copied', async () => {
    draw('a', 'b');
    await editor.editorCopy({ type: 'hotkey' });
    editor = await openEditor('another');
    await paste();
    expect(QCanvasManager.canvas!.getInteractiveElements()).toHaveLength(2);
  });

  it('looks for a font that was installed after this view was opened, before it draws another one', async () => {
    const calls: string[] = [];
    vi.spyOn(fontManager(), 'findFontsOf').mockImplementation(async () => void calls.push('find'));
    vi.spyOn(fontManager(), 'preloadFontAndGlyphsForObjs').mockImplementation(async () => void calls.push('draw'));
    const data = [{ type: 'TEXT', text: 'H', style: { fontFamily: 'New', fontSubfamily: 'Regular' } }];
    const copied = generateKVXHtmlString(JSON.stringify({ canvasId: 'c', contentID: 'new', data }));
    clipboard = [new Item({ 'text/html': new Blob([copied]) })];
    await editor.editorPaste();
    await vi.waitFor(() => expect(calls).toEqual(['find', 'draw']));
    await vi.waitFor(() => expect(QCanvasManager.clipboardData.contentID).toBe('new'));
    await editor.editorPaste();
    await vi.waitFor(() => expect(calls).toEqual(['find', 'draw', 'draw']));
  });

  it('waits for what another view is still copying', async () => {
    draw('a');
    await editor.editorCopy();
    draw('b', 'c');
    hearOfCopy({ id: 'large', isTaken: false });
    const pasting = editor.editorPaste();
    await editor.editorCopy();
    hearOfCopy({ id: 'large', isTaken: true });
    await pasting;
    expect(places()).toHaveLength(5);
  });

  it('adds texts of other programs where the user looks, and once what was copied inside a text', async () => {
    vi.spyOn(fontManager(), 'preloadFontAndGlyphsForObjs').mockResolvedValue();
    useImportStore().resetImportDisplayOffset();
    const { x, y } = useImportStore().importDisplayOffset;
    const html = (text: string) => new Blob([generateKVXHtmlString(text)]);
    const copied = JSON.stringify({ canvasId: 'c', contentID: 'x', data: [{ type: 'TEXT', text: 'whole' }] });
    clipboard = [
      new Item({ 'text/plain': new Blob(['One\r\ntwo']), 'text/html': html(KVX_EDITOR_TEXT_EDIT + copied) }),
    ];
    await paste();
    await paste();
    const texts = QCanvasManager.canvas!.getInteractiveElements();
    expect(texts.map(({ text }) => text)).toEqual(['One\ntwo', 'One\ntwo']);
    const centres = texts.map(text => {
      const { left, right, top, bottom } = QCanvasManager.canvas!.getDisplaysBounds([text]);
      return [(left + right) / 2 - x, (top + bottom) / 2 - y].map(way => Math.round(way) || 0);
    });
    expect(centres).toEqual([
      [0, 0],
      [4, 4],
    ]);
    await useOperationStore().undo();
    expect(QCanvasManager.canvas!.getInteractiveElements()).toHaveLength(1);
  });

  it('says that a text is too long, and pastes nothing of it', async () => {
    await renderClipboardText('long '.repeat(20_000), null, 'text/plain');
    expect(QCanvasManager.canvas!.getInteractiveElements()).toEqual([]);
    expect(messageStore().list.textTooLong.contentI18nArgs).toMatchObject({ count: '100,000' });
  });

  it.each([
    ['text/plain text/html image/png', 'text/plain text/html'],
    ['image/png image/svg+xml', 'image/svg+xml'],
    ['text/html image/png', 'text/html image/png'],
    ['text/plain text/html image/png', 'text/html image/png', 'https://x.example/cat.jpg'],
    ['text/plain text/html image/png', 'text/plain text/html', 'https://x.example <table>'],
  ])('takes one thing in one form: of %s, %s', async (offered, taken, content = 'x') => {
    clipboard = [new Item(Object.fromEntries(offered.split(' ').map(type => [type, new Blob([content], { type })])))];
    const types: string[] = [];
    await QClipboard.pasteContent((_kind, _content, type) => types.push(type));
    expect(types.join(' ')).toBe(taken);
  });

  it.each([
    ['a cell of a table, which comes with its picture', 'Anna', 'image.png', 'Anna'],
    ['a file, which comes with its name', '/home/me/cat.png', 'cat.png', 'cat.png'],
    ['a file whose name is written in another way', 'LÖWE 1', 'Lo\u0308we 1.png', 'Lo\u0308we 1.png'],
    ['a picture', '', 'image.png', 'image.png'],
    ['a picture, which comes with its address', 'https://x.example/cat.jpg', 'image.png', 'image.png'],
  ])('takes once %s', async (_, text, name, pasted) => {
    const seen: unknown[] = [];
    vi.spyOn(useImportStore(), 'addTextToCanvas').mockImplementation(async options => void seen.push(options.text));
    vi.spyOn(useImportStore(), 'openImage').mockImplementation(
      async ({ file }) => (seen.push((file as File).name), []),
    );
    const data = { types: ['text/plain', 'Files'], getData: () => text, files: [new File([], name)] };
    await renderClipboardData(data as never);
    expect(seen.filter(Boolean)).toEqual([pasted]);
  });

  it('makes a drawing of its code', async () => {
    const open = vi.spyOn(useImportStore(), 'openImage').mockResolvedValue([]);
    await renderClipboardText('<?xml version="1.0"?>\n<svg><path d="M0 0h9"/></svg>\n', null, 'text/plain');
    expect(open).toHaveBeenCalledWith(
      expect.objectContaining({ file: expect.objectContaining({ name: 'clipboard.svg' }) }),
    );
    expect(QCanvasManager.canvas!.getInteractiveElements()).toEqual([]);
  });

  it('cuts only what the clipboard has taken, whatever is selected by then', async () => {
    draw('a', 'b');
    QCanvasManager.canvas!.selectSpecDisplays(['a']);
    isDenied = true;
    await editor.editorCut();
    expect(QCanvasManager.canvas!.getInteractiveElements()).toHaveLength(2);
    isDenied = false;
    const cutting = editor.editorCut();
    QCanvasManager.canvas!.selectSpecDisplays(['b']);
    await cutting;
    expect(QCanvasManager.canvas!.getInteractiveElements().map(({ id }) => id)).toEqual(['b']);
  });

  it('is not allowed while the nodes of a path are edited', async () => {
    draw('a');
    editor.updateSubEditMode('VECTOR_EDITOR');
    await editor.editorCopy();
    expect(clipboard).toEqual([]);
  });
});

describe('content from outside', () => {
  const record = (data: unknown) => JSON.stringify({ canvasId: 'c', contentID: 'x', data });

  it('is read like a project file, and never makes us fetch a picture', () => {
    expect(readContentRecord('{"canvasId":"c","data":5}')).toBeUndefined();
    expect(readContentRecord('hello')).toBeUndefined();
    const data = [
      { id: 'remote', type: 'BITMAP', base64: 'https://tracker.example/x.png' },
      { id: 'drawing', type: 'BITMAP', base64: 'data:image/svg+xml;base64,PHN2Zy8+' },
      { id: 'own', type: 'RECT', x: '5', width: 'wide', currentUrl: '//tracker.example' },
      'nonsense',
    ];
    expect(readContentRecord(record(data))!.data).toEqual([{ id: 'own', type: 'RECT', x: 5 }]);
  });

  it('is found in our own paragraph only', () => {
    expect(QClipboard.parseKVXContent(generateKVXHtmlString('{"a":"<b>&\'"}'))).toBe('{"a":"<b>&\'"}');
    expect(QClipboard.parseKVXContent('<p id="other">text</p>')).toBe('');
  });
});
