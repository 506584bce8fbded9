import { ALIGN_TYPE, BATCH_CREATE_TYPE, CHANGE_LAYER_TYPE, FLIP_TYPE } from '@/canvas/enums';
import type { SceneElement } from '@/canvas/contracts';
import type { ElementRecord } from '@/canvas/model/record';
import type { VectorPlugin } from '@/canvas/tools/vector/vector-plugin';
import type { Random } from '../../../tests/helpers/random';
import type { EditorStore } from '../stores/editor-store';
import { rectangle } from './open-editor';

const SHEET = { width: 300, height: 200 };

/** What no action changes, and none may lose. */
export const LASTING: ElementRecord = {
  name: 'Mine',
  fillRule: 'evenodd',
  fill: { visible: true, color: 0x336699 },
  customData: { leadLines: [{ id: 'line', ring: 0, at: 0.3, length: 2, isInside: false }] },
};

/** Someone who does one thing after another in the editor, each of them wherever it can be done. */
export class RandomHand {
  #made = 0;
  /** New shapes in the place of others keep only some of what these had. */
  readonly isReshaping: boolean;
  lasting = LASTING;

  constructor(
    readonly editor: EditorStore,
    readonly random: Random,
  ) {
    this.isReshaping = random.chance();
  }

  get canvas() {
    return this.editor.canvas!;
  }
  get isEditing(): boolean {
    return Boolean(this.canvas.bitmapMaskEditing ?? this.canvas.subEditMode);
  }

  /** Of the path that is open. */
  get nodes(): string[] {
    const { curPlugin } = this.canvas.modeManager.curSubEditMode!;
    return [...(curPlugin as VectorPlugin).path.nodes()].map(({ value }) => value.id);
  }

  place = () => ({ x: this.random.between(0, SHEET.width), y: this.random.between(0, SHEET.height) });

  readonly actions: Record<string, () => unknown> = {
    'add a rectangle': () => this.add(rectangle(`r${this.#made++}`, this.place())),
    'add a text': () =>
      this.add({
        ...rectangle(`t${this.#made++}`, this.place()),
        type: 'TEXT',
        text: 'HELLO',
        width: undefined,
        height: undefined,
      }),
    'add a path': () => {
      const dPath = 'M0,0L30,0L30,20ZM40,0L60,0L60,20Z';
      this.add({ id: `c${this.#made++}`, type: 'PATH', dPath, ...this.place(), layerTag: '#00befe' });
    },
    'add a picture': () => {
      const size = { width: 60, height: 40, originWidth: 120, originHeight: 80, scale: { x: 0.5, y: 0.5 } };
      this.add({ ...rectangle(`p${this.#made++}`, this.place()), ...size, type: 'BITMAP', base64: '' });
    },
    select: () => {
      const ids = this.canvas.getInteractiveElements().map(({ id }) => id);
      const wanted = [this.random.next(), this.random.next()].slice(this.random.below(2));
      if (!this.isEditing)
        this.canvas.selectSpecDisplays(ids.filter((_, i) => wanted.some(at => Math.floor(at * ids.length) === i)));
    },
    type: async () => {
      const key = this.random.pick(['x', 'y', 'width', 'angle']);
      if (this.canvas.selected.length) await this.editor.updateDisplayAttr({ [key]: this.random.between(5, 150) });
    },
    drag: () =>
      this.canvas.translateSelected(
        this.random.pick([
          { x: 5, y: 3 },
          { x: -90, y: 70 },
        ]),
      ),
    lock: () => this.canvas.selected.length && !this.canvas.subEditMode && this.canvas.toggleLockState(),
    hide: () => this.canvas.selected.length && !this.canvas.subEditMode && this.canvas.toggleVisibleState(),
    'hide or show a layer': () => {
      const { layerMap } = this.canvas;
      if (this.isEditing || !Object.keys(layerMap).length) return;
      const layerTag = this.random.pick(Object.keys(layerMap));
      const ids = this.canvas.getInteractiveElements().flatMap(one => (one.layerTag === layerTag ? one.id : []));
      const layerAttributes = { layerTag, visible: !layerMap[layerTag].visible };
      this.canvas.updateDisplayObjectsAttributes({ layerAttributes }, { displayObjectsQuery: ids });
    },
    'change the layer': () => {
      const layerColor = this.random.pick(['#00befe', '#fe0002']);
      const { selected } = this.canvas;
      if (!this.isEditing && selected.length)
        this.canvas.updateSelectedAttributes({ layerColor, layerTag: layerColor });
    },
    group: () => this.isEditing || this.editor.createGroup(),
    ungroup: () => this.isEditing || this.editor.breakGroup(),
    align: () => this.editor.alignGraphics(this.random.pick(Object.values(ALIGN_TYPE))),
    mirror: () => this.isEditing || this.editor.flipOperation(this.random.pick(Object.values(FLIP_TYPE))),
    arrange: () => this.isEditing || this.editor.layerOperation(this.random.pick(Object.values(CHANGE_LAYER_TYPE))),
    repeat: () => {
      if (this.isEditing || !this.canvas.selected.length || this.canvas.getInteractiveElements().length > 20) return;
      const rows = { colNum: 2, colSpace: 3, rowNum: 1, rowSpace: 3 };
      const circle = { x: 100, y: 100, start: 10, step: 80, copies: 2, rotateSelf: this.random.chance() };
      this.editor.editorCanvasBatchCreate(
        this.random.pick([
          { type: BATCH_CREATE_TYPE.LINER, params: rows },
          { type: BATCH_CREATE_TYPE.RADIAL, params: circle },
        ]),
      );
      this.editor.batchCreateFinish(this.random.chance(0.2));
    },
    'make a compound path': () => this.#reshape(() => this.canvas.makeCompoundPath()),
    'break apart': () => this.#reshape(() => this.canvas.releaseCompoundPath()),
    'take letters apart': () => this.#reshape(() => this.canvas.releaseText()),
    copy: () => {
      if (this.isEditing) return;
      const copied = this.canvas.exportSelectedJSON({ texture: true });
      this.canvas.importCopyPasteData(copied, {
        groupTags: [...this.canvas.getSelectedGroupTags()],
        pasteGroupMap: this.canvas.getPasteGroupMap(),
      });
    },
    'cut and paste': () => {
      if (this.isEditing || !this.canvas.selected.length) return;
      const cut = this.canvas.exportSelectedJSON({ texture: true });
      this.canvas.removeElements(
        this.canvas.selected.map(({ id }) => id),
        true,
        true,
      );
      this.canvas.importCopyPasteData(cut, { comesBack: true });
    },
    delete: () => {
      const { subEditMode } = this.canvas;
      if (subEditMode === 'COMPOUND_PATH_EDIT' || this.canvas.getInteractiveElements().length <= 4) return;
      // Of a triangle a line would be left, which has no lead lines.
      if (subEditMode !== 'VECTOR_EDITOR' || this.nodes.length === 4) this.editor.editorDeleteSelected();
    },
    'make a mask': () => {
      if (this.isEditing) return;
      const [pictures, shapes] = [true, false].map(isPicture =>
        this.canvas.getInteractiveElements().filter(one => (one.type === 'BITMAP') === isPicture && !one.mask),
      );
      if (!pictures.length || !shapes.length) return;
      const [picture, shape] = [this.random.pick(pictures), this.random.pick(shapes)];
      this.canvas.selectSpecDisplays([picture.id, shape.id]);
      if (this.canvas.canBuildBitmapMask()) this.canvas.selectedBuildAndStartEditMaskAction();
    },
    'edit a mask': () => this.selectMasked() && this.canvas.selectedStartEditMaskAction(),
    'release a mask': () => this.selectMasked() && this.canvas.selectedReleaseMaskAction(),
    'open a text': () => {
      const text = this.choose(({ type }) => type === 'TEXT');
      if (text) this.canvas.updateSubEditMode('TEXT_EDIT', { target: text });
    },
    write: async () => {
      if (this.canvas.subEditMode === 'TEXT_EDIT') this.canvas.onPaste(this.random.pick(['H', 'LO']));
      await Promise.resolve();
    },
    'open nodes': () => {
      const shape = this.choose(({ type }) => type === 'RECT' || type === 'PATH');
      if (shape) this.canvas.updateSubEditMode('VECTOR_EDITOR', { display: shape.id });
    },
    'move a node': () => {
      if (this.canvas.subEditMode !== 'VECTOR_EDITOR') return;
      const plugin = this.canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
      plugin.vectorOperator.select([this.random.pick(this.nodes)]);
      plugin.translateSelected({ x: 7, y: -4 });
    },
    'open contours': () => {
      const path = this.choose(({ isCompoundPath }) => isCompoundPath);
      if (path) this.canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: path });
    },
    'move a contour': () => {
      const contours = this.canvas.getSelectionActiveTargets();
      if (this.canvas.subEditMode !== 'COMPOUND_PATH_EDIT' || !contours.length) return;
      this.canvas.modeManager.curSubEditMode!.setSelected([this.random.pick(contours)]);
      this.canvas.translateSelected({ x: 11, y: 6 });
    },
    leave: () => this.editor.exitCanvasAllEditing(),
    'press Done': () => this.editor.endEditMask(),
    'remove contours': () => {
      if (this.canvas.subEditMode !== 'COMPOUND_PATH_EDIT') return;
      const contours = this.canvas.getSelectionActiveTargets();
      const mode = this.canvas.modeManager.curSubEditMode!;
      // The first one has a lead line, which would rightly go with it.
      mode.setSelected(this.random.chance() ? contours : contours.slice(-1));
      mode.removeSelected();
    },
    'change the canvas': () => {
      this.editor.exitCanvasAllEditing();
      this.editor.actionChangeCanvas(this.random.pick(this.editor.canvasIds));
    },
  };

  #reshape(change: () => unknown): void {
    if (!this.isReshaping || this.isEditing) return;
    this.lasting = {};
    change();
  }
  add(record: ElementRecord): void {
    if (!this.isEditing) this.canvas.importDisplayJSON([{ ...LASTING, ...record }], { createNewID: false });
  }
  /** Only what is shown can be opened, and the first click selects it. */
  choose(isWanted: (element: SceneElement) => unknown): SceneElement | undefined {
    const element = this.canvas.getInteractiveElements().find(one => one.visible && isWanted(one));
    if (!element || this.isEditing) return undefined;
    this.canvas.selectSpecDisplays([element.id]);
    return element;
  }
  selectMasked(): boolean {
    const masked = this.canvas.getInteractiveElements().filter(one => one.type === 'BITMAP' && one.mask);
    if (this.isEditing || !masked.length) return false;
    this.canvas.selectSpecDisplays([this.random.pick(masked).id]);
    return this.canvas.canModifyBitmapMask();
  }
}
