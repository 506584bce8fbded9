import { cloneDeep } from 'lodash-es';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasPlugin, ModeOptions, OperationRecord, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, SUB_EDIT_MODE } from '../enums';
import { EditMode } from './modes/edit-mode';
import { SUB_EDIT_MODE_TABLE } from './modes/mode-table';
import { TANGENT_LINE_EDIT_PLUGIN_NAME, TANGENT_LINE_PLUGIN_MODE } from './settings';

const { MESSAGE_TO_MANAGER } = BUILD_IN_PLUGIN_EVENT;

/** What a device extension brings to draw and clear lead-in and lead-out lines. */
export interface TangentLineEditPlugin extends CanvasPlugin {
  on(event: string, listener: (message: any) => void): unknown;
  off(event: string, listener: (message: any) => void): unknown;
  readonly mode: string;
  /** `modeInfo` in the options is a snapshot that it gave earlier. */
  updateMode(mode: string, options?: ModeOptions): void;
  onEsc(options?: unknown): void;
  beforeExit?(): void;
  dataBeforeExitToStable?(): unknown;
}

interface TangentLineOptions {
  mode?: string;
  willRecord?: boolean;
  modeInfo?: unknown;
}

type HistoryStack = { top?: OperationRecord; redoStack: OperationRecord[] };

/**
 * Lets the device extension's own tool for lead lines work on the canvas, and records its comings and goings. Extensions
 * know these lines as tangent lines.
 */
class TangentLineEditMode extends EditMode {
  declare curPlugin?: TangentLineEditPlugin;
  /** The extension may hand out the same tool again: only the present mode passes on what it says. */
  readonly #forward = (message: unknown) => this.emit(MESSAGE_TO_MANAGER, message);

  override startMode({
    mode = TANGENT_LINE_PLUGIN_MODE.DRAW,
    willRecord = true,
    ...rest
  }: TangentLineOptions = {}): void {
    this.curPlugin = this.canvas.pluginOfMachine(TANGENT_LINE_EDIT_PLUGIN_NAME) as TangentLineEditPlugin | undefined;
    if (!this.curPlugin) {
      console.warn('No device extension draws lead-in lines.');
      this.canvas.backToSelecting({ willRecord: false, autoSelected: false });
      return;
    }
    this.curPlugin.on(MESSAGE_TO_MANAGER, this.#forward);
    this.curPlugin.updateMode(mode, { mode, ...rest });
    if (willRecord) this.#record('EnterTangentLineMode', { pluginMode: this.curPlugin.mode });
  }

  override updateMode(options: TangentLineOptions = {}): void {
    const { curPlugin: plugin } = this;
    if (!plugin) return;
    const prePluginMode = plugin.mode;
    const { willRecord = true } = options;
    const prevModeInfo = willRecord ? cloneDeep(plugin.dataBeforeExitToStable?.()) : undefined;
    plugin.updateMode(options.mode ?? prePluginMode, options);
    if (willRecord) this.#record('UpdateTangentLineMode', { prePluginMode, prevModeInfo, curPluginMode: plugin.mode });
  }

  override endMode({ willRecord = true }: TangentLineOptions = {}): void {
    const { curPlugin: plugin } = this;
    if (!plugin) return;
    const pluginMode = plugin.mode;
    plugin.beforeExit?.();
    this.canvas.unregister(plugin);
    this.canvas.backToSelecting({ willRecord: false, autoSelected: false });
    this.request('MESSAGE_TO_PLUGIN', { eventName: 'TANGENT_LINE_UPDATE', data: {} });
    if (willRecord) this.#record('ExitTangentLineMode', { pluginMode });
    plugin.off(MESSAGE_TO_MANAGER, this.#forward);
  }

  /** A picture can be selected, but has no contour for the tool to work on. */
  override setSelected(elements: SceneElement[]): void {
    this.selected = elements.filter(({ type }) => type !== DISPLAY_TYPE.BITMAP);
    this.canvas.select(elements);
  }

  // ---- steps

  #record(action: keyof typeof REPLAYS, fields: OperationRecord): void {
    const { undo, redo } = REPLAYS[action];
    const replay = (options: TangentLineOptions | null) => {
      const mode = options && SUB_EDIT_MODE.TANGENT_LINE_EDIT;
      this.canvas.updateEdit(mode, { willRecord: false, ...options });
      return { skipRedraw: true };
    };
    this.canvas.record([], {
      action,
      ...fields,
      onUndo: stack => replay(undo((stack as HistoryStack).redoStack.at(-1)!)),
      onRedo: stack => replay(redo((stack as HistoryStack).top!)),
    });
  }
}

type Replay = (step: OperationRecord) => TangentLineOptions | null;
const leave: Replay = () => null;
const enter: Replay = ({ pluginMode }) => ({ mode: pluginMode });

/** What undo and redo do with the mode: leave it, or bring its tool to a state. */
const REPLAYS = {
  EnterTangentLineMode: { undo: leave, redo: enter },
  ExitTangentLineMode: { undo: enter, redo: leave },
  UpdateTangentLineMode: {
    undo: ({ prePluginMode, prevModeInfo }) => ({ mode: prePluginMode, modeInfo: prevModeInfo }),
    redo: ({ curPluginMode, prevModeInfo }) => ({ mode: curPluginMode, modeInfo: prevModeInfo }),
  },
} satisfies Record<string, { undo: Replay; redo: Replay }>;

SUB_EDIT_MODE_TABLE.TANGENT_LINE_EDIT = { mode: TangentLineEditMode };
