import EventEmitter from 'eventemitter3';
import type { ElementRecord, ModeConfig, ModeOptions, SceneElement, ToolCanvas } from '../../contracts';
import { BUILD_IN_PLUGIN_EVENT } from '../../enums';

const { MESSAGE_TO_MANAGER } = BUILD_IN_PLUGIN_EVENT;

export const defaultModeConfig = (): ModeConfig => ({
  enableAlign: true,
  enableBool: true,
  enableSelect: true,
  enableDisplayLayerInteractive: true,
});

export interface EditModeConstruction {
  name: string;
  canvas: ToolCanvas;
  modeConfig?: Partial<ModeConfig>;
  plugin?: any;
}

/**
 * A temporary editing state on one element. While it lasts it takes over selection, deletion, Escape and the clipboard; its
 * plug-in does the work.
 */
export class EditMode extends EventEmitter {
  readonly name: string;
  readonly canvas: ToolCanvas;
  readonly modeConfig: ModeConfig;
  selectScope: string | SceneElement[] = 'displayLayer';
  curPlugin?: any;
  selected: SceneElement[] = [];

  // A mode offers these when it has something to do there.
  startMode?(options?: ModeOptions): void;
  updateMode?(options?: ModeOptions, previous?: ModeOptions): void;
  endMode?(options?: ModeOptions): void;
  selectAll?(): void;
  afterUndo?(stack: unknown, record: unknown): void;
  afterRedo?(stack: unknown, record: unknown): void;
  /** Offered where an edit can go on while the document is saved. Settles when that has all of it. */
  storeChanges?(): Promise<void>;
  /** What the edit would leave behind if it ended now, unless the edited element would stay as it is. */
  draft?(): ElementRecord | undefined;
  /** Offered by the vector editor. */
  updateCurEditorPath?(data: { path?: string; points?: unknown[] }): number;
  getCurEditorPathInfo?(): { curNodes?: unknown } | undefined;
  recordSimplifyPathLog?(nodes: unknown): void;
  updateAnchorType?(type: string): void;
  toggleTools?(tool: unknown): void;

  constructor({ name, canvas, modeConfig, plugin }: EditModeConstruction) {
    super();
    this.name = name;
    this.canvas = canvas;
    this.modeConfig = { ...defaultModeConfig(), ...modeConfig };
    this.curPlugin = plugin;
  }

  /** Sends a request to the canvas by way of the mode manager. */
  protected request(eventName: string, data?: unknown): void {
    this.emit(MESSAGE_TO_MANAGER, { eventName, data });
  }

  setSelected(elements: SceneElement[]): void {
    this.selected = elements;
  }
  getSelected(): SceneElement[] {
    return this.selected ?? [];
  }
  removeSelected(): void {
    this.selected = [];
  }

  enter(): void {
    this.selectScope = 'tempLayer';
    this.setupPluginToManagerEvents();
  }
  finishCurMode(): void {}

  setupPluginToManagerEvents(): void {
    this.curPlugin?.on?.(MESSAGE_TO_MANAGER, (message: unknown) => this.emit(MESSAGE_TO_MANAGER, message));
  }

  onUpdateNormalMode(mode: string): void {
    this.request('UPDATE_EDIT_MODE', { mode });
  }

  onDelete(): void {}
  onEsc(options?: unknown): void {
    this.curPlugin?.onEsc?.(options);
  }
  onDirection(_direction: unknown): void {}
  onEnter(): void {}
  onPaste(_data: unknown): void {}
  onCopy(): unknown {
    return '';
  }
  onCut(): unknown {
    return '';
  }
  getCurModeEditDisplayId(): string | null {
    return null;
  }
}
