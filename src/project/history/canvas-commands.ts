import { cloneDeep, isEqual } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import { ActionType, operationName } from '@/project/history/names';
import { OperationEventType, OperationSourceType } from '@/recovery/sync-names';
import { getDeviceData } from '../document/build';
import type { DeviceBlock, ProjectDocument } from '../document/project-document';
import { neighbours } from '../neighbours';
import { useEditorState } from '../stores/editor-state';
import {
  actionRestoreCanvas,
  editorChangeCanvas,
  editorRenameCanvas,
  mutationRemoveCanvas,
  removeWholeCanvas,
  restoreSimpleCanvas,
  sortCanvas,
} from '../stores/editor/canvas-list';
import { editorOnSelected, exitCanvasAllEditing } from '../stores/editor/modes-and-selection';
import { useProcessingParamStore } from '../stores/processing-param-store';
import type { OperationCanvas, OperationRecord } from './history-manager';
import { BaseLoading } from './loading-notice';

const { CANVAS } = OperationSourceType;
const { SWITCH, MODIFY, DELETE, ADD, MOVE } = OperationEventType;
const { MOTION_SWITCHING, DATA_CHANGE } = ActionType;

/** The panels show another canvas's state after a step of the canvas list. */
export function restoreCanvasSelectedObjectInfo(): void {
  const { canvas } = useEditorState();
  canvas?.clearOutline();
  editorOnSelected(canvas?.currentState);
}

/** A step that concerns the list of canvases, not what is on them. */
abstract class CanvasListCommand implements OperationRecord {
  id?: string;
  readonly opeName: string;
  readonly sourceType = CANVAS;
  readonly objectInfoList: ElementRecord[] = [];

  constructor(
    readonly canvasInfo: OperationCanvas,
    readonly actionType: ActionType,
    readonly eventType: OperationEventType,
  ) {
    this.opeName = operationName(CANVAS, eventType);
  }

  abstract undo(): unknown;
  abstract redo(): unknown;
}

export class AddCanvasSelectedCommand extends CanvasListCommand {
  constructor(
    canvas: { id: string; title: string },
    readonly oldCanvasId: string,
  ) {
    super(canvas, MOTION_SWITCHING, SWITCH);
  }

  undo(): void {
    this.#show(this.oldCanvasId);
  }
  redo(): void {
    this.#show(this.canvasInfo.id);
  }

  #show(id: string): void {
    exitCanvasAllEditing();
    void editorChangeCanvas(id);
    restoreCanvasSelectedObjectInfo();
  }
}

export class AddCanvasRenameCommand extends CanvasListCommand {
  constructor(
    canvas: { id: string; title: string },
    readonly oldName: string,
  ) {
    super(canvas, DATA_CHANGE, MODIFY);
  }

  undo(): void {
    void editorRenameCanvas({ id: this.canvasInfo.id, name: this.oldName });
  }
  redo(): void {
    void editorRenameCanvas({ id: this.canvasInfo.id, name: this.canvasInfo.title ?? '' });
  }
}

export class AddNewCanvasCommand extends CanvasListCommand {
  constructor(canvas: { id: string; title: string; preSelectedCanvasId: string }) {
    super(canvas, MOTION_SWITCHING, ADD);
  }

  undo(): void {
    const { id, preSelectedCanvasId } = this.canvasInfo as { id: string; preSelectedCanvasId: string };
    void mutationRemoveCanvas({ canvasId: id, isDelete: false, preSelectedCanvasId });
    restoreCanvasSelectedObjectInfo();
  }
  redo(): void {
    void actionRestoreCanvas(this.canvasInfo.id);
    restoreCanvasSelectedObjectInfo();
  }
}

/** `oldIndex` is where the canvas was moved to, `newIndex` where it came from. */
export class AddCanvasSortCommand extends CanvasListCommand {
  constructor(
    readonly oldIndex: number,
    readonly newIndex: number,
  ) {
    super({ id: '', title: '' }, DATA_CHANGE, MOVE);
  }

  undo(): void {
    void sortCanvas({ curIndex: this.oldIndex, updateIndex: this.newIndex });
  }
  redo(): void {
    void sortCanvas({ curIndex: this.newIndex, updateIndex: this.oldIndex });
  }
}

function isForCurrentMachine({ id, power }: DeviceBlock): boolean {
  const now = getDeviceData(neighbours.device.ext, undefined, []);
  return now.id === id && isEqual(now.power, power);
}

/** Holds everything that was on the canvas. */
export class AddDeleteCanvasCommand extends BaseLoading implements OperationRecord {
  id?: string;
  readonly opeName = operationName(CANVAS, DELETE);
  readonly sourceType = CANVAS;
  readonly actionType = MOTION_SWITCHING;
  readonly eventType = DELETE;
  readonly objectInfoList: ElementRecord[] = [];

  constructor(readonly canvasInfo: { id: string; title: string; projectData: ProjectDocument }) {
    super();
  }

  prepare(): Promise<void> {
    return this.showLoading();
  }
  abandon(): void {
    this.closeLoading();
  }

  async undo(): Promise<void> {
    const { canvas, canvasId, device } = this.canvasInfo.projectData;
    const { dataSource, ext } = neighbours.device;
    try {
      const present = dataSource && { records: dataSource.projectData, left: dataSource.whatIsLeft() };
      dataSource?.setProjectData?.(device.data, canvas, useProcessingParamStore().paramSchemeList, ext, true);
      await restoreSimpleCanvas(cloneDeep(canvas[0]), { formHistory: true });
      if (present && device.data && !isForCurrentMachine(device)) {
        const { transformParams, localMaterial } = neighbours.materials;
        const records = new Map([...present.records, ...cloneDeep(device.data)]);
        await neighbours.device.setLastDisplayData?.(records, transformParams, localMaterial, present.left);
      }
      const { id } = this.canvasInfo;
      await actionRestoreCanvas(id);
      if (canvasId && canvasId !== id) await editorChangeCanvas(canvasId);
      restoreCanvasSelectedObjectInfo();
    } finally {
      this.closeLoading();
    }
  }

  async redo(): Promise<void> {
    try {
      await removeWholeCanvas(this.canvasInfo.id);
      restoreCanvasSelectedObjectInfo();
    } finally {
      this.closeLoading();
    }
  }
}
