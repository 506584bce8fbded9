import EventEmitter from 'eventemitter3';
import type { ModeConfig, ModeOptions, ToolCanvas } from '../../contracts';
import { BUILD_IN_PLUGIN_EVENT, MODE_EVENT } from '../../enums';
import { defaultModeConfig } from './edit-mode';
import { SUB_EDIT_MODE_TABLE } from './mode-table';
import type { EditMode } from './edit-mode';

const { MESSAGE_TO_MAIN, MESSAGE_TO_MANAGER } = BUILD_IN_PLUGIN_EVENT;

interface ModeMessage {
  eventName: string;
  data?: any;
}

/** One side of a switch of sub-edit modes, as listeners hear of it. */
interface SwitchSide {
  subEditMode?: string;
  options?: ModeOptions;
  editorDisplay?: string[];
}

/** Holds a canvas's tool and its sub-edit mode, switches them in a fixed order, and passes on what the mode asks. */
export class ModeManager extends EventEmitter {
  /** The objects of persistent modes. */
  readonly subEditModes = new Map<string, EditMode>();
  #mode: string | undefined;
  #subMode: EditMode | undefined;
  #subscribed = new WeakSet<EditMode>();

  constructor(private readonly canvas: ToolCanvas) {
    super();
  }

  get curMode(): string | undefined {
    return this.#mode;
  }
  set curMode(mode: string | undefined) {
    if (mode === this.#mode) return;
    const change = {
      prev: { editMode: this.#mode },
      next: { editMode: mode },
      subEditMode: this.#subMode,
      actionTag: this.generateRecordId(),
    };
    this.emit(MODE_EVENT.EDIT_MODE_CHANGED, { ...change, phase: 'before' });
    this.#mode = mode;
    this.emit(MODE_EVENT.EDIT_MODE_CHANGED, { ...change, phase: 'after' });
    this.emit(MODE_EVENT.CHANGE, { mode, subMode: this.curSubEditModeName });
  }

  get curSubEditMode(): EditMode | undefined {
    return this.#subMode;
  }
  set curSubEditMode(mode: EditMode | null | undefined) {
    this.#subMode = mode ?? undefined;
    if (!mode || this.#subscribed.has(mode)) return;
    // For good: records that a mode made switch modes through the same object when they are undone.
    this.#subscribed.add(mode);
    mode.on(MESSAGE_TO_MANAGER, (message: ModeMessage) => this.#onModeMessage(message));
  }

  get curSubEditModeName(): string | undefined {
    return this.#subMode?.name;
  }

  #onModeMessage({ eventName, data }: ModeMessage): void {
    if (eventName === 'UPDATE_EDIT_MODE') this.curMode = data.mode;
    else this.emit(MESSAGE_TO_MAIN, { eventName, data });
  }

  willFinishWhenEditModeChange(mode: string): boolean {
    return !SUB_EDIT_MODE_TABLE[this.curSubEditModeName ?? '']?.noAutoFinishModes?.has(mode);
  }

  getSubMode(name?: string | null): EditMode | null {
    if (!name) return null;
    const kept = this.subEditModes.get(name);
    if (kept) return kept;
    const row = SUB_EDIT_MODE_TABLE[name];
    if (!row) return null;
    const mode = new row.mode({ name, canvas: this.canvas, modeConfig: row.modeConfig });
    if (row.persistent) this.subEditModes.set(name, mode);
    return mode;
  }

  /** Enters, updates or, without a name, leaves a sub-edit mode. `previousOptions` go to the mode that is left. */
  updateSubEditMode(
    name?: string | null,
    options?: ModeOptions,
    previousOptions?: ModeOptions,
  ): { prevModeName?: string; nextModeName?: string; modeConfig: ModeConfig } {
    const prevModeName = this.curSubEditModeName;
    const nextModeName = name || undefined;
    const nextOptions = nextModeName ? options : undefined;
    let prevOptions = previousOptions;
    if (!nextModeName) prevOptions ??= options;
    else if (!prevModeName) prevOptions = undefined;
    else if (!prevOptions && options) prevOptions = pickShared(options);

    if (prevModeName !== nextModeName) this.#switch(nextModeName, nextOptions, prevOptions);
    else if (this.#subMode) {
      const actionTag = this.generateRecordId();
      const subEditMode = this.#subMode.name;
      this.#subMode.updateMode?.(nextOptions, prevOptions);
      this.afterSubEditModeUpdate(
        { subEditMode, options: prevOptions },
        { subEditMode, options: nextOptions },
        actionTag,
      );
    }
    this.emit(MODE_EVENT.CHANGE, {
      mode: this.#mode,
      subMode: this.curSubEditModeName,
      otherData: {
        mode: nextOptions?.mode,
        formModeChanged: prevModeName === nextModeName,
        isCutting: nextOptions?.tools === 'Cutting',
      },
    });
    return { prevModeName, nextModeName, modeConfig: this.#subMode?.modeConfig ?? defaultModeConfig() };
  }

  #switch(nextModeName?: string, nextOptions?: ModeOptions, prevOptions?: ModeOptions): void {
    const prevMode = this.#subMode;
    this.curSubEditMode = undefined;
    const nextMode = this.getSubMode(nextModeName);
    const actionTag = this.generateRecordId();
    const next: SwitchSide = { subEditMode: nextMode?.name, options: nextOptions };
    if (prevMode) {
      const prev = { subEditMode: prevMode.name, options: prevOptions, editorDisplay: editedBy(prevMode) };
      this.beforeSubEditModeExit(prev, next, actionTag);
      prevMode.endMode?.(prevOptions);
      this.afterSubEditModeExit(prev, next, actionTag);
    }
    this.curSubEditMode = nextMode;
    if (!nextMode) return;
    const prev: SwitchSide = { subEditMode: prevMode?.name, options: prevOptions };
    this.beforeSubEditModeEnter(prev, next, actionTag);
    nextMode.startMode?.(nextOptions);
    this.afterSubEditModeEnter(prev, { ...next, editorDisplay: editedBy(nextMode) }, actionTag);
  }

  beforeSubEditModeExit(prev: SwitchSide, next: SwitchSide, actionTag: unknown): void {
    this.#tell(prev, next, 'before', actionTag);
  }
  afterSubEditModeExit(prev: SwitchSide, next: SwitchSide, actionTag: unknown): void {
    this.#tell(prev, next, 'after', actionTag);
  }
  beforeSubEditModeEnter(prev: SwitchSide, next: SwitchSide, actionTag: unknown): void {
    this.#tell(prev, next, 'before', actionTag);
  }
  afterSubEditModeEnter(prev: SwitchSide, next: SwitchSide, actionTag: unknown): void {
    this.#tell(prev, next, 'after', actionTag);
  }
  afterSubEditModeUpdate(prev: SwitchSide, next: SwitchSide, actionTag: unknown): void {
    this.#tell(prev, next, 'after', actionTag);
  }

  #tell(prev: SwitchSide, next: SwitchSide, phase: 'before' | 'after', actionTag: unknown): void {
    this.emit(MODE_EVENT.SUB_EDIT_MODE_CHANGED, { prev, next, phase, editMode: this.#mode, actionTag });
  }

  /** The id that all actions of the present step share. */
  generateRecordId(): unknown {
    return this.canvas.recordId();
  }

  selectingElements(elements: unknown): void {
    this.#subMode?.curPlugin?.selectingElements?.(elements);
  }

  removeSelected(): void {
    this.#subMode?.removeSelected();
  }
}

function pickShared({ willRecord, autoSelected }: ModeOptions): ModeOptions {
  return { ...(willRecord !== undefined && { willRecord }), ...(autoSelected !== undefined && { autoSelected }) };
}

function editedBy(mode: EditMode): string[] {
  const id = mode.getCurModeEditDisplayId();
  return id ? [id] : [];
}
