/*
 * Runs the editing of one text element in place. Keys go into a text area; its value and selection
 * come back through callbacks, wait in #awaited until the glyph preload settles, and then reach
 * the element through #applyText, which rebuilds the metrics and redraws caret and selection.
 * storeTyping cuts that wait short when a history step or the end of the edit needs the text at
 * once. init has to run before an edit, as it supplies viewport, canvas and area. Between
 * startEditMode and endEditMode #target is set, and delayed callbacks check it before they act.
 */
import EventEmitter from 'eventemitter3';
import { pick } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasPlugin, OperationRecord, PluginMessage, SceneElement, ToolCanvas } from '../../../contracts';
import { DISPLAY_EVENT, GESTURE_EVENT, OPERATION_TYPE, SUB_EDIT_MODE, TRANSFORMER_EVENT } from '../../../enums';
import type { ElementRecord } from '../../../model/element';
import { readCopiedWords } from '../../../model/text/characters';
import type { TextElement } from '../../../model/text/text-element';
import { TextGlyphs } from '../../../model/text/text-glyphs';
import type { ScenePointerEvent } from '../../../scene';
import { TEXT_EDIT_CONFIG, TEXT_EDIT_MESSAGE } from '../../settings';
import type { SelectionTransformer } from '../../transformer/selection-transformer';
import type { CanvasViewport } from '../../view/canvas-viewport';
import { TextArea, type TextAreaState } from './text-area';
import { TextEditMetrics, type GlyphHit } from './text-edit-metrics';
import { TextEditOverlay } from './text-edit-overlay';
import { TextEditPointer } from './text-edit-pointer';

/**
 * Positions count UTF-16 units: [2] puts the caret at 2, [1, 3] selects two units. 'pointer' asks
 * for the character nearest to globalPoint.
 */
export type InitialSelection = readonly [start: number, end?: number] | 'start' | 'end' | 'all' | 'pointer';
export type SelectionDirection = 'forward' | 'backward' | 'none';

export interface TextEditOptions {
  /** The text or its id; without one that exists, a new text is made. */
  target?: TextElement | string | null;
  /**
   * Serves twice: as the place of a text that has to be made, and as the point that a 'pointer'
   * selection looks up.
   */
  globalPoint?: PointLike;
  /** What a text that has to be made anew takes over. */
  targetJSON?: ElementRecord;
  /**
   * Becomes the mode of the edit, which decides the default selection. With 'create' the recorded
   * step also carries the local place of the text.
   */
  type?: 'create' | 'update';
  selection?: InitialSelection;
  /**
   * Counts as true when left out. Steps store false here, so that replaying one through undo or
   * redo doesn't record another.
   */
  willRecord?: boolean;
  /**
   * Read when an edit ends: typing that hasn't become a step yet is then dropped, not stored.
   */
  isByHistory?: boolean;
}

/**
 * In milliseconds, about 16.7.
 */
const ONE_FRAME = 1000 / 60;
/**
 * What setSelection accepts as a direction; anything else turns into 'none'.
 */
const DIRECTIONS = ['forward', 'backward', 'none'];
/** A side as a box without extent. Corners count from the top left one, clockwise. */
const CORNERS_OF_SIDE = { left: [0, 0, 3, 3], right: [1, 1, 2, 2], top: [0, 1, 1, 0], bottom: [3, 2, 2, 3] };

/**
 * The part of an undo or redo stack that #restoreCaret needs: the step on top, whose data holds a
 * selection and a target id.
 */
type HistoryStack = { top?: OperationRecord };

/** Lets the user type into a text where it stands on the canvas. */
export class TextEditPlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'textEditPlugin';
  readonly type = 'build-in';
  viewport!: CanvasViewport;
  transformer!: SelectionTransformer;
  canvas!: ToolCanvas;
  mode: 'create' | 'update' = 'update';
  /** Positions in UTF-16 units, as the text area counts. */
  selectionStart = 0;
  selectionEnd = 0;
  /**
   * Tells which end the caret is at: updateRender takes the start for 'backward' and the end
   * otherwise.
   */
  selectionDirection: SelectionDirection | undefined = undefined;
  display: TextEditOverlay | undefined = undefined;
  /**
   * Belongs to one state of the text. Each change of the element's text or size in here is
   * followed by a new instance, otherwise hits and caret shapes would come from the old layout.
   */
  textMetrics: TextEditMetrics | undefined = undefined;
  /** Settles when the latest text has its glyphs, and with them its size. */
  drawn: Promise<void> = Promise.resolve();

  /**
   * Made once in init and kept; each edit mounts it at the start and unmounts it at the end.
   */
  #area: TextArea | undefined;
  /**
   * Set exactly while an edit is open. Timers and loads compare it with the element they began
   * with, because another edit may have taken over by then.
   */
  #target: TextElement | undefined;
  /**
   * The three properties that startEditMode overrides, as they were before; endEditMode writes
   * them back.
   */
  #before: Pick<TextElement, 'cursor' | 'visible' | 'weldDisabled'> | undefined;
  /**
   * New for each edit, since it remembers when the edit was opened and which press ended it.
   */
  #pointer: TextEditPointer | undefined;
  /** What the text area holds while the glyphs for it are still being loaded. */
  #awaited: string | undefined;
  /** How many loads are on their way. */
  #loading = 0;
  /** Makes a step of what was typed once the hand rests. */
  #recorder: ReturnType<typeof setTimeout> | undefined;

  /**
   * Text that still waits for glyphs comes before the element's own. Pasting or cutting right
   * after a key therefore builds on what was typed last, not on what is still drawn.
   */
  get value(): string {
    return this.#awaited ?? this.#target?.text ?? '';
  }
  get activeTarget(): TextElement | undefined {
    return this.#target;
  }
  get dragging(): boolean {
    return !!this.#pointer?.isDragging;
  }
  get targetTransform() {
    return this.#target?.localTransform;
  }
  get directionMode(): string {
    return TEXT_EDIT_CONFIG.selectionDirectionMode;
  }
  get textAreaEl(): HTMLTextAreaElement | undefined {
    return this.#area?.element;
  }

  /** Set by whoever passes a key on that was pressed outside the text area, before its release reaches the area. */
  set _willEndByEscapeKey(value: boolean) {
    if (this.#area) this.#area.escapeSeen = value;
  }

  // ---- as a plug-in

  init(viewport: CanvasViewport, transformer: SelectionTransformer, canvas: ToolCanvas): void {
    this.viewport = viewport;
    this.transformer = transformer;
    this.canvas = canvas;
    // A second init keeps the existing area. That works because the callbacks look up the target
    // and the canvas when they are called, not here.
    this.#area ??= new TextArea({
      onInput: ({ value, start, end }) => this.#updateText(value, start, end),
      onSelectionChange: state => this.#followArea(state),
      onEscape: () => this.#target && this.canvas.backToSelecting(),
      onLeave: () => this.storeTyping(),
    });
  }

  /**
   * Repeated calls give back the same overlay, hidden each time until an edit shows it.
   */
  initViewportDisplay(): TextEditOverlay {
    this.display ??= new TextEditOverlay();
    this.hideDisplay();
    return this.display;
  }

  /**
   * Data may be missing; both actions then fall back to their default options.
   */
  onMessage({ eventName, data }: PluginMessage): void {
    if (eventName === TEXT_EDIT_MESSAGE.START_EDIT) this.startTextEditModeAction(data?.options);
    else if (eventName === TEXT_EDIT_MESSAGE.END_EDIT) this.endTextEditModeAction(data?.options);
  }

  showDisplay(): void {
    if (this.display) this.display.visible = true;
  }
  hideDisplay(): void {
    this.display?.hide();
  }

  // ---- start

  startTextEditModeAction(options: TextEditOptions = {}): void {
    const { target: wanted } = options;
    // An id that finds nothing still matters: #createText gives it to the new text, so a redo
    // brings the text back under the id that other steps refer to.
    const found = typeof wanted === 'string' ? this.canvas.find<TextElement>(wanted) : wanted;
    const target = found ?? this.#createText(options);
    if (!target) return;
    // Selecting comes before the edit opens, and the handles of that selection are hidden right
    // after. endTextEditModeAction shows them again.
    this.canvas.select([target]);
    if (target.type === DISPLAY_TYPE.TEXT) this.#showHandles(false);
    this.startEditMode({ ...options, target });
  }

  /** A new text with its top-left corner on the given point. */
  #createText({ target: id, globalPoint, targetJSON }: TextEditOptions): TextElement | undefined {
    const place = globalPoint ? this.viewport.toLocal(globalPoint) : undefined;
    // The x and y of targetJSON win over the point, because they are spread last. A redo relies on
    // this: after the view has moved, the same global point would lead to another local place.
    const options = { ...(place && { x: place.x, y: place.y }), ...targetJSON };
    const text = this.canvas.create<TextElement>(DISPLAY_TYPE.TEXT, options);
    if (!text) return undefined;
    if (typeof id === 'string') text.id = id;
    // Not selected here, since startTextEditModeAction selects the text itself.
    this.canvas.add(text, { autoSelected: false });
    const box = text.metrics?.bbox;
    const corner = text.localTransform.apply(box ? { x: box.minX, y: box.minY } : text.getLocalBounds());
    // Shifts the text by the distance between its origin and its drawn corner. With x at 100 and
    // the corner at 97 the result is 200 - 97 = 103, and the corner, moving along by 3, ends up at
    // 100.
    text.position.set(2 * text.x - corner.x, 2 * text.y - corner.y);
    return text;
  }

  startEditMode({
    target,
    globalPoint = { x: 0, y: 0 },
    type = 'update',
    willRecord = true,
    selection,
  }: TextEditOptions): void {
    if (!target || typeof target === 'string' || target.type !== DISPLAY_TYPE.TEXT) return;
    // An edit that is still open is closed with the default options, so its typing is stored and
    // its end recorded before the fields are taken over.
    if (this.#target) this.endEditMode();
    const pointer = (this.#pointer = new TextEditPointer(this));
    this.mode = type;
    this.#target = target;
    target.isEditing = true;
    // Has to be read before the next lines change these same properties; later it would save the
    // values of the edit itself.
    this.#before = pick(target, 'cursor', 'visible', 'weldDisabled');
    target.visible = true;
    target.cursor = 'text';
    target.weldDisabled = true;

    this.textMetrics = new TextEditMetrics(target);
    this.#area?.mount();
    this.showDisplay();
    this.#area?.focus();
    // The area needs the text before the selection is set below, or the positions would have
    // nothing to refer to.
    this.#syncArea();
    // Asks for the focus again one frame later. The comparison keeps an edit that was closed or
    // replaced in the meantime from pulling the focus back.
    setTimeout(() => this.#target === target && this.#area?.focus(), ONE_FRAME);
    const range = this.#initialSelection(selection, globalPoint);
    if (range) this.setSelection(range[0], range[1]);
    else this.updateRender();
    // Without font data the unchanged text takes the same path as typed text and is laid out once
    // the load settles. Nothing was typed, so the recorder stays off.
    if (!target.fontData) this.#updateText(target.text, this.selectionStart, this.selectionEnd, false);
    // Comes after the selection has been set, because #record stores the selection as it is at
    // that moment.
    if (willRecord) {
      const { x, y } = globalPoint;
      // The view may have moved when a redo makes the text again.
      const place = type === 'create' && { targetJSON: pick(this.viewport.toLocal(globalPoint), 'x', 'y') };
      this.#record('StartTextEdit', OPERATION_TYPE.TEXT_ENTER, { globalPoint: { x, y }, ...place });
    }
    this.display?.glyphBoxes.on(GESTURE_EVENT.DOUBLE_CLICK, pointer.selectAll);
  }

  focusArea(): void {
    if (this.#target) this.#area?.focus();
  }

  /**
   * Without an explicit wish the settings decide by mode, so this.mode must be set first.
   * Undefined means that the current positions stay, as when 'pointer' finds no character.
   */
  #initialSelection(selection: InitialSelection | undefined, point: PointLike): readonly [number, number?] | undefined {
    const { initialSelectionWhenCreate, initialSelectionWhenUpdate } = TEXT_EDIT_CONFIG;
    const wanted = selection ?? (this.mode === 'create' ? initialSelectionWhenCreate : initialSelectionWhenUpdate);
    if (Array.isArray(wanted)) return wanted as [number, number?];
    const { length } = this.value;
    if (wanted === 'start') return [0];
    if (wanted === 'end') return [length];
    if (wanted === 'all') return [0, length];
    const hit = wanted === 'pointer' && this.findCharIndexByPoint(point);
    return hit ? [hit.charIndex] : undefined;
  }

  // ---- end

  endTextEditModeAction(options: Pick<TextEditOptions, 'willRecord' | 'isByHistory'> = {}): void {
    // Has to be read first: endEditMode lets go of the pointer and with it of the press.
    const press = this.#pointer?.endingPress;
    const text = this.endEditMode(options);
    if (text) {
      // Without its glyphs a text has no size yet.
      const isValid = text.isVaild() || (this.#loading > 0 && text.text.trim() !== '');
      // Only a press beside the text changes what is selected. What lies under it comes first; on
      // an empty spot a left press picks the text just edited, if that is kept, and a right press
      // picks nothing.
      if (press) {
        const hit = this.canvas.hit(press);
        this.canvas.pick(hit ?? (!press.rightClick && isValid ? (text as SceneElement) : undefined), !!hit);
      }
      if (isValid) this.canvas.updateThumbnail(text);
      else this.canvas.destroy(text);
    }
    this.#showHandles(true);
    this.canvas.reportEdit('text', { isKnown: true });
  }

  #showHandles(isShown: boolean): void {
    this.canvas.showFrame(isShown);
    this.canvas.showCurveHandle(isShown);
  }

  endEditMode({ willRecord = true, isByHistory = false }: Pick<TextEditOptions, 'willRecord' | 'isByHistory'> = {}):
    TextElement | undefined {
    const target = this.#target;
    if (!target) return undefined;
    // An edit left through the history has its text set by the history already. Storing pending
    // input now would write over that state and add a step in the middle of an undo.
    if (isByHistory) this.dropTyping();
    else this.storeTyping();
    // The handler belongs to this edit's pointer, so it has to be taken off before the pointer is
    // dropped.
    this.display?.glyphBoxes.off(GESTURE_EVENT.DOUBLE_CLICK, this.#pointer?.selectAll);
    Object.assign(target, this.#before);
    this.#before = undefined;
    // Ends a drag that is still going on, which gives the viewport its former cursor back.
    this.#pointer?.onUp();
    this.#pointer = undefined;
    target.isEditing = false;
    this.hideDisplay();
    this.#area?.unmount();
    if (willRecord) {
      const { isFill, layerColor, layerTag, x, y } = target.toJSON(this.viewport);
      const targetJSON = { isFill, layerColor, layerTag, x, y, text: target.text };
      this.#record('EndTextEdit', OPERATION_TYPE.TEXT_EXIT, { targetJSON });
    }
    // Cleared only now, since storeTyping and #record above both read it.
    this.#target = undefined;
    this.textMetrics = undefined;
    return target;
  }

  // ---- steps of the history

  generateRecordId(): string | null {
    return this.canvas.recordId() ?? null;
  }

  /** `data` is what undo and redo enter or leave the edit with. */
  #record(cmd: string, type: string, more: object): void {
    // Needs an open edit. The fields below `more` can't be overridden by it, while those above,
    // such as target, could be.
    const target = this.#target!;
    const data = Object.freeze({
      willRecord: false,
      autoSelected: false,
      target: target.id,
      ...more,
      type: this.mode,
      selection: [this.selectionStart, this.selectionEnd],
      isByHistory: true,
    });
    const actionTag = this.generateRecordId();
    this.canvas.record([target], { cmd, data }, { type, actionTag });
  }

  /**
   * Each change starts the delay anew, so letters typed faster than recordInputDelay end up in one
   * step.
   */
  #restartRecorder(): void {
    clearTimeout(this.#recorder);
    this.#recorder = setTimeout(() => this.storeTyping(), TEXT_EDIT_CONFIG.recordInputDelay);
  }

  /** Makes a step of what was typed since the last one. */
  storeTyping(): void {
    // A step can't wait for glyphs, so the pending text goes into the element at once. The flag is
    // set afterwards because #applyText resets it; #drawLate clears it when the load settles.
    if (this.#awaited !== undefined) {
      this.#applyText(this.#awaited);
      this.#target!.awaitsGlyphs = true;
    }
    // No timer means nothing was typed since the last step, so calling this twice, say on leaving
    // the area and then on ending the edit, records only once.
    if (this.#recorder === undefined) return;
    clearTimeout(this.#recorder);
    this.#recorder = undefined;
    const target = this.#target;
    if (!target) return;
    // The caret comes from the step that is on top of the stack once the undo or redo is done, not
    // from the step being created here.
    const restoreCaret = (stack: HistoryStack) => this.#restoreCaret(stack.top?.data);
    const step = {
      cmd: 'InputText',
      data: { selection: [this.selectionStart, this.selectionEnd], target: target.id },
      subMode: SUB_EDIT_MODE.TEXT_EDIT,
      onUndo: restoreCaret,
      onRedo: restoreCaret,
    };
    this.canvas.record([target], step);
  }

  /** The canvas has brought the text back to another state: what was typed on the old one is void. */
  dropTyping(): void {
    clearTimeout(this.#recorder);
    this.#recorder = undefined;
    // Also disarms loads under way: their value no longer matches, so #updateText doesn't apply
    // them.
    this.#awaited = undefined;
  }

  #restoreCaret(data: OperationRecord['data']): void {
    // Waits until the running undo or redo has returned. The edit may be closed by then, hence the
    // check inside.
    setTimeout(() => {
      if (!this.#target) return;
      if (data?.selection) this.setSelection(data.selection[0], data.selection[1]);
      const element = this.canvas.find(data?.target);
      if (element) this.canvas.select([element]);
    });
  }

  // ---- changes of the text

  /** Shows the text as soon as its glyphs are there; of changes that follow each other quickly, the last one. */
  #updateText(value: string, start: number, end: number, willRecord = true): void {
    const target = this.#target;
    if (!target) return;
    // Selection and awaited text change at once, before any glyph is there, so value and caret
    // already agree for the next key.
    this.selectionStart = start;
    this.selectionEnd = end;
    this.#awaited = value;
    if (willRecord) this.#restartRecorder();
    this.#requestPlacement();
    this.#loading++;
    const show = () => {
      this.#loading--;
      // Applies only what is still the latest input. If 'a' and then 'ab' were typed, a late load
      // for 'a' finds 'ab' awaited, or already applied, and leaves the text alone.
      if (this.#target === target && this.#awaited === value) this.#applyText(value);
      else if (!target.destroyed && target.text === value) this.#drawLate(target);
    };
    // A failed load runs the same function as a successful one, so the typed text still appears
    // and the counter goes down again.
    this.drawn = TextGlyphs.preloadFontAndGlyphs([value], target.style).then(show, show);
  }

  /** A step or the end of the edit didn't wait for the glyphs: the frame and the panels have a size without them. */
  #drawLate(target: TextElement): void {
    // The old position is kept because the fixup may move the text now that its size is known; the
    // event below passes that shift on.
    const { text, x, y } = target;
    target.parseJSON({ text });
    target.applyTextAnchorFixup();
    target.awaitsGlyphs = false;
    target.emit(DISPLAY_EVENT.GLYPHS_DRAWN, { x: target.x - x, y: target.y - y });
    const selectedJSON = [target.toJSON(this.viewport)];
    this.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE, { text }, undefined, { selectedJSON });
    if (this.#target === target) this.onTransformerChange();
    else this.canvas.updateThumbnail(target);
  }

  #applyText(value: string): void {
    const target = this.#target!;
    // Cleared before the redraw, so that value reads the element's text again.
    this.#awaited = undefined;
    target.awaitsGlyphs = false;
    target.parseJSON({ text: value });
    this.textMetrics = new TextEditMetrics(target);
    target.applyTextAnchorFixup();
    this.updateRender();
    // Sent after the current call has finished, so listeners don't run in the middle of the
    // change.
    setTimeout(() => this.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE, { text: value }));
  }

  onTransformerChange(): void {
    const target = this.#target;
    if (!target) return;
    this.textMetrics = new TextEditMetrics(target);
    const typed = this.#area?.state.value;
    // What still waits for its glyphs is newer than the element's text.
    if (typed === undefined || typed === this.value) this.#takeSelection();
    else {
      // The text was changed from elsewhere while the area still has the old one. From 'HELLO' to
      // 'HELLO!!' the shift is 2, and a caret at 5 moves to 7, keeping its distance to the end.
      const shift = target.text.length - typed.length;
      this.selectionStart = this.clampCharIndex(this.selectionStart + shift, 'start');
      this.selectionEnd = this.clampCharIndex(this.selectionEnd + shift);
    }
    this.#syncArea();
    setTimeout(() => this.#target && this.updateRender());
  }

  /** Gives back what the new text takes the place of. */
  #replaceText(text: string): string {
    const { value, selectionStart: start, selectionEnd: end } = this;
    const removed = value.slice(start, end);
    // Nothing to insert and nothing selected: returning here avoids a load and an empty step.
    if (!this.#target || (!text && !removed)) return '';
    const caret = start + text.length;
    const replaced = value.slice(0, start) + text + value.slice(end);
    this.selectionDirection = 'none';
    // The area gets the new value before the glyphs load, so a key pressed meanwhile continues
    // from it. Pasting three units at 1 into 'HLO' leaves the caret at 4.
    this.#area?.sync({ value: replaced, start: caret, end: caret, direction: 'none' });
    this.#updateText(replaced, caret, caret);
    return removed;
  }

  /** A key may have moved the selection a moment ago, and the page hasn't told yet. */
  #takeSelection(): void {
    // Without the focus the area's selection isn't the user's latest, and the one kept here
    // stands.
    if (this.#area?.hasFocus) this.#followArea(this.#area.state);
  }

  onCopy(): string {
    this.#takeSelection();
    return this.value.slice(this.selectionStart, this.selectionEnd);
  }
  onCut(): string | undefined {
    this.#takeSelection();
    // Undefined tells the caller that nothing was cut, and the text stays as it is.
    return this.selectionStart < this.selectionEnd ? this.#replaceText('') : undefined;
  }
  onPaste(text?: string | null): void {
    this.#takeSelection();
    if (text) this.#replaceText(readCopiedWords(text));
  }
  onDelete(): void {
    this.#takeSelection();
    this.#replaceText('');
  }

  // ---- selection

  setSelection(a: number, b: number = a, direction?: string): void {
    // The two positions may come in either order: (4, 1, 'backward') becomes 1 to 4, and the
    // direction alone remembers where the caret is.
    const start = this.clampCharIndex(Math.min(a, b), 'start');
    this.selectionEnd = this.clampCharIndex(Math.max(a, b));
    this.selectionStart = start;
    this.selectionDirection = (DIRECTIONS.includes(direction ?? '') ? direction : 'none') as SelectionDirection;
    if (this.#target) this.#area?.select(this.selectionStart, this.selectionEnd, this.selectionDirection);
    this.#requestPlacement();
    this.updateRender();
  }

  setAllSelection(): void {
    this.#area?.focus();
    this.setSelection(0, this.value.length, 'forward');
  }

  clampCharIndex(index: number, side: 'start' | 'end' = 'end'): number {
    const { length } = this.value;
    // An index out of range goes to the outer end of its side, not to the nearest one. In 'HELLO'
    // a 7 becomes 0 as a start and 5 as an end, so setSelection(7) selects everything.
    if (index >= 0 && index <= length) return index;
    return side === 'end' ? length : 0;
  }

  #followArea({ start, end, direction }: TextAreaState): void {
    if (!this.#target) return;
    // Some platforms know no selection without a direction.
    const sameDirection =
      direction === this.selectionDirection || (direction === 'forward' && this.selectionDirection === 'none');
    // Stops the echo: a selection that setSelection has written to the area comes back unchanged
    // and needs no redraw.
    if (start === this.selectionStart && end === this.selectionEnd && sameDirection) return;
    this.selectionStart = start;
    this.selectionEnd = end;
    this.selectionDirection = direction as SelectionDirection;
    this.#requestPlacement();
    this.updateRender();
  }

  #syncArea(): void {
    const { value, selectionStart: start, selectionEnd: end, selectionDirection: direction = 'none' } = this;
    this.#area?.sync({ value, start, end, direction }, this.#target?.style.align);
  }

  // ---- pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    this.#pointer?.onDown(event);
  }
  onViewportPointerMove(event: ScenePointerEvent, viewport?: CanvasViewport): void {
    this.#pointer?.onMove(event, viewport);
  }
  onViewportPointerUp(): void {
    this.#pointer?.onUp();
  }
  onViewportPointerupoutside(): void {
    this.onViewportPointerUp();
  }
  onViewportPointerCancel(): void {
    this.onViewportPointerUp();
  }

  findCharIndexByPoint(globalPoint: PointLike, nearest = true): GlyphHit | null {
    if (!this.#target || !this.textMetrics) return null;
    // The metrics work in the text's own coordinates, so position, rotation and scale are taken
    // out of the point here.
    const point = this.#target.toLocal(globalPoint);
    return nearest ? this.textMetrics.findNearest(point) : this.textMetrics.findExact(point);
  }

  // ---- what is seen

  /** The box of the character at a position, or a side of it, in the coordinates of the text's parent. */
  getCharPoly(index: number, side?: keyof typeof CORNERS_OF_SIDE): PointLike[] | null {
    const char = this.textMetrics?.getChar(index);
    const matrix = this.targetTransform;
    if (!char || !matrix) return null;
    // Each corner goes through the matrix by itself, so the shape stays right for a rotated text,
    // where an upright box wouldn't.
    const corners = char.emBox.toPoints().map(point => matrix.apply(point));
    return side ? CORNERS_OF_SIDE[side].map(corner => corners[corner]) : corners;
  }
  /** Between the parts of a sign, as keys move it through some scripts, the caret stands in front of the whole. */
  getCursorCharPoly(index: number): PointLike[] | null {
    let start = index;
    while (start > 0 && !this.textMetrics?.getChar(start)) start--;
    // Writing from right to left begins at the right edge of a character, so the caret stands
    // there.
    return this.getCharPoly(start, this.textMetrics?.getChar(start)?.isRightToLeft ? 'right' : 'left');
  }
  getSelectionCharPolys(start: number, end: number): PointLike[][] {
    const shapes: PointLike[][] = [];
    for (let index = start; index < end; index++) {
      const shape = this.getCharPoly(index);
      // Positions inside a sign have no character of their own and are skipped; a sign of several
      // units gives one shape.
      if (shape) shapes.push(shape);
    }
    return shapes;
  }

  /** Where the caret is on the screen. */
  getCursorBounds(): { minX: number; minY: number; maxX: number; maxY: number } | null {
    const { selectionEnd: end, textMetrics } = this;
    // Falls back to the neighbours when the position itself has no character: at 4 it tries 4,
    // then 5, then 3, each clamped to the text.
    const char = [end, end + 1, end - 1]
      .map(index => textMetrics?.getChar(this.clampCharIndex(index)))
      .find(found => found !== undefined);
    if (!char || !this.#target) return null;
    const corners = char.emBox.toPoints().map(point => this.#target!.toGlobal(point));
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
    return { minX: Math.min(...xs), minY: Math.min(...ys), maxX: Math.max(...xs), maxY: Math.max(...ys) };
  }

  updateTextAreaElPos(): void {
    this.#requestPlacement();
  }

  #requestPlacement(): void {
    if (!this.#target) return;
    // The area gets a function, not a point, so the place is worked out from the caret and metrics
    // of the moment it asks.
    this.#area?.requestPlacement(() => {
      const bounds = this.getCursorBounds();
      return bounds && { x: bounds.minX, y: bounds.maxY };
    });
  }

  updateRender(): void {
    const { selectionStart: start, selectionEnd: end } = this;
    const isCollapsed = start === end;
    // In a selection from 1 to 4 made backwards the caret belongs at 1, otherwise at 4.
    const caret = this.selectionDirection === 'backward' ? start : end;
    this.display?.update(
      {
        cursor: { visible: isCollapsed, shape: this.getCursorCharPoly(caret) },
        selection: { visible: !isCollapsed, shapes: isCollapsed ? [] : this.getSelectionCharPolys(start, end) },
      },
      this.#target,
      this.textMetrics,
    );
  }
}
