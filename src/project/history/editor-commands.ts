import type { OperationRecord as CanvasStep } from '@/canvas/contracts';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { ActionType, operationName } from '@/project/history/names';
import { OperationEventType, OperationSourceType } from '@/recovery/sync-names';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import type { OperationCanvas, OperationRecord } from './history-manager';
import { BaseLoading } from './loading-notice';

const { EDITOR, DEVICE_EXTEND } = OperationSourceType;

/** One step on the stack that a canvas keeps itself. */
export class AddEditorCommand extends BaseLoading implements OperationRecord {
  id?: string;
  readonly opeName = operationName(EDITOR, OperationEventType.MODIFY);
  readonly sourceType = EDITOR;
  readonly actionType = ActionType.DATA_CHANGE;
  readonly #step: CanvasStep | undefined;

  constructor(
    readonly canvasInfo: OperationCanvas,
    readonly objectInfoList: ElementRecord[] = [],
    stack: 'undoStack' | 'redoStack' = 'undoStack',
  ) {
    super();
    this.#step = this.#canvas?.operationStack[stack].at(-1);
  }

  get #canvas(): QCanvas | undefined {
    return QCanvasManager.getCanvas(this.canvasInfo.id);
  }

  isGone(direction: 'undo' | 'redo'): boolean {
    const stack = this.#canvas?.operationStack;
    return !stack || !this.#step || !stack[direction === 'undo' ? 'undoStack' : 'redoStack'].includes(this.#step);
  }

  prepare(): Promise<void> {
    // A drag that is going on becomes the last step, and this one waits for its turn.
    this.#canvas?.transformer.endDrag();
    return this.showLoading();
  }
  abandon(): void {
    this.closeLoading();
  }

  undo(): void {
    try {
      const canvas = this.#canvas;
      // A canvas may have steps above this one that the history doesn't know.
      while (canvas?.canUndo && canvas.operationStack.undoStack.includes(this.#step!)) canvas.undo();
    } finally {
      this.closeLoading();
    }
  }

  redo(): void {
    try {
      const canvas = this.#canvas;
      while (canvas?.canRedo && canvas.operationStack.redoStack.includes(this.#step!)) canvas.redo();
    } finally {
      this.closeLoading();
    }
  }
}

/** A step that the machine's package keeps itself. */
export class AddDeviceExtendCommand extends BaseLoading implements OperationRecord {
  id?: string;
  readonly opeName = operationName(DEVICE_EXTEND, OperationEventType.MODIFY);
  readonly sourceType = DEVICE_EXTEND;
  readonly actionType = ActionType.DATA_CHANGE;
  readonly objectInfoList: ElementRecord[] = [];

  constructor(readonly canvasInfo: OperationCanvas) {
    super();
  }

  undo(): unknown {
    return neighbours.device.ext?.historyManager?.undo?.(this.canvasInfo.id);
  }
  redo(): unknown {
    return neighbours.device.ext?.historyManager?.redo?.(this.canvasInfo.id);
  }
}

/** Steps that belong together. The machine's ones come first: they rely on the canvas as it was. */
export class BatchCommand implements OperationRecord {
  id?: string;
  readonly opeName = operationName(EDITOR, OperationEventType.BATCH);
  readonly sourceType = EDITOR;
  readonly actionType = ActionType.DATA_CHANGE;
  readonly objectInfoList: ElementRecord[] = [];
  readonly canvasInfo: OperationCanvas;

  constructor(readonly commands: OperationRecord[]) {
    this.canvasInfo = commands[0].canvasInfo;
  }

  isGone(direction: 'undo' | 'redo'): boolean {
    return this.commands.every(command => command.isGone?.(direction));
  }
  async prepare(): Promise<void> {
    for (const command of this.commands) await command.prepare?.();
  }
  abandon(): void {
    for (const command of this.commands) command.abandon?.();
  }

  undo(): Promise<void> {
    return this.#run('undo');
  }
  redo(): Promise<void> {
    return this.#run('redo');
  }

  /** All of them start at once, in order, also when one fails. */
  async #run(direction: 'undo' | 'redo'): Promise<void> {
    const isDevice = ({ sourceType }: OperationRecord) => sourceType === DEVICE_EXTEND;
    const ordered = [...this.commands.filter(isDevice), ...this.commands.filter(command => !isDevice(command))];
    const outcomes = await Promise.allSettled(ordered.map(async command => command[direction]()));
    const failure = outcomes.find(({ status }) => status === 'rejected');
    if (failure) throw (failure as PromiseRejectedResult).reason;
  }
}
