import { signOfKey } from '@/protocol/pressed-key';
import { TEXT_EDIT_CONFIG } from '../../settings';

export interface TextAreaState {
  value: string;
  start: number;
  end: number;
  direction: string;
}

export interface TextAreaListener {
  /** Something was typed, deleted or composed. */
  onInput(state: TextAreaState): void;
  /** The caret or the selection was moved by a key. */
  onSelectionChange(state: TextAreaState): void;
  onEscape(): void;
  /** What comes next may change the text from outside: an undo or redo, or a press elsewhere. */
  onLeave(): void;
}

/** These come as commands of the editor. */
const EDITOR_COMMANDS = new Set(['historyUndo', 'historyRedo', 'deleteByCut', 'insertFromPaste']);

/** When all have heard of an event, and before the next one: a key that follows quickly overtakes a timer. */
export function afterEvent(type: 'keyup' | 'pointerdown', run: () => void): void {
  const runOnce = () => {
    clearTimeout(timer);
    window.removeEventListener(type, runOnce);
    run();
  };
  const timer = setTimeout(runOnce);
  window.addEventListener(type, runOnce);
}

const toCssName = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`);

/** The hidden text area that receives what is typed into a text on the canvas. */
export class TextArea {
  readonly element: HTMLTextAreaElement;
  /** An Escape was pressed whose release ends the edit. */
  escapeSeen = false;
  #placement: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly listener: TextAreaListener) {
    const element = (this.element = document.createElement('textarea'));
    element.classList.add(TEXT_EDIT_CONFIG.textAreaClassName, 'enableHotKey');
    for (const [name, value] of Object.entries(TEXT_EDIT_CONFIG.textAreaStyle))
      element.style.setProperty(toCssName(name), value);
    element.tabIndex = -1;
    element.setAttribute('aria-label', 'Text');
    element.spellcheck = false;
    // Arrow keys move the caret the way that the text runs.
    element.dir = 'auto';
    element.addEventListener('keydown', event => {
      this.escapeSeen = event.code === 'Escape' && !event.isComposing;
      if ((event.ctrlKey || event.metaKey) && ['z', 'y'].includes(signOfKey(event))) listener.onLeave();
    });
    element.addEventListener('blur', () => listener.onLeave());
    element.addEventListener('keyup', event => {
      if (event.code !== 'Escape' || !this.escapeSeen) return;
      this.escapeSeen = false;
      afterEvent('keyup', () => listener.onEscape());
    });
    element.addEventListener('beforeinput', event => {
      if (EDITOR_COMMANDS.has(event.inputType)) event.preventDefault();
    });
    element.addEventListener('input', () => listener.onInput(this.state));
  }

  get state(): TextAreaState {
    const { value, selectionStart, selectionEnd, selectionDirection } = this.element;
    return { value, start: selectionStart, end: selectionEnd, direction: selectionDirection };
  }

  get hasFocus(): boolean {
    return document.activeElement === this.element;
  }

  readonly #onPageSelection = () => {
    if (!this.hasFocus) return;
    setTimeout(() => {
      if (this.hasFocus) this.listener.onSelectionChange(this.state);
    });
  };

  mount(): void {
    const { textAreaContainer } = TEXT_EDIT_CONFIG;
    const parent = textAreaContainer ? document.querySelector(textAreaContainer) : null;
    if (!parent) console.warn('[ TextEdit ] mount parent of textarea not found, fallback to use <body>');
    (parent ?? document.body).append(this.element);
    this.element.style.display = 'block';
    document.addEventListener('selectionchange', this.#onPageSelection);
  }

  unmount(): void {
    clearTimeout(this.#placement);
    this.#placement = undefined;
    this.escapeSeen = false;
    document.removeEventListener('selectionchange', this.#onPageSelection);
    this.element.value = '';
    this.element.blur();
    this.element.remove();
  }

  focus(): void {
    if (this.element.isConnected) this.element.focus({ preventScroll: true });
  }

  /** Writes only what differs: writing disturbs a composition that is going on. */
  sync({ value, start, end, direction }: TextAreaState, align?: string): void {
    const { element } = this;
    if (element.value !== value) element.value = value;
    if (align) element.style.textAlign = align;
    this.select(start, end, direction);
  }

  select(start: number, end: number, direction: string): void {
    const { element } = this;
    const { start: oldStart, end: oldEnd, direction: oldDirection } = this.state;
    if (oldStart === start && oldEnd === end && oldDirection === direction) return;
    element.setSelectionRange(start, end, direction as 'forward' | 'backward' | 'none');
  }

  /** Moves the area once in this turn, however often it is asked: input methods open their window at it. */
  requestPlacement(place: () => { x: number; y: number } | null): void {
    this.#placement ??= setTimeout(() => {
      this.#placement = undefined;
      const point = place();
      if (!point) return;
      const frame = document.querySelector(TEXT_EDIT_CONFIG.textAreaRelativeParent)?.getBoundingClientRect();
      this.element.style.transform = `translate(${point.x + (frame?.left ?? 0)}px, ${point.y + (frame?.top ?? 0)}px)`;
    });
  }
}
