import { shallowReactive } from 'vue';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { withMasks } from '@/canvas/model/record';
import { QCanvasManager } from '@/project/canvases/registry';
import type { BatchVariable } from './table';

/** The elements of one canvas whose content changes from design to design. */
export abstract class BatchVariables {
  /** `cachedVar`: all variables; `activeVar`: those whose element is on the canvas now. */
  readonly varListModel = shallowReactive({ activeVar: [] as BatchVariable[], cachedVar: [] as BatchVariable[] });
  /** The template: the canvas as the wizard has read it last. */
  canvasData?: CanvasRecord;
  /** Its elements on the wizard's canvas. */
  importDisplayIds: string[] = [];

  constructor(readonly canvasId: string) {}

  /** Called after each change that the project's file has to get. */
  abstract updateProjectTabChanged(): void;

  get varList(): BatchVariable[] {
    return this.varListModel.activeVar;
  }

  getVarListWithDisplay() {
    return this.varList.map(variable => ({
      ...variable,
      display: this.canvasData?.displays.find(({ id }) => id === variable.id),
    }));
  }

  /** False when it is there already. */
  protected add(variable: BatchVariable): boolean {
    const { activeVar, cachedVar } = this.varListModel;
    if (activeVar.some(({ id }) => id === variable.id)) return false;
    this.varListModel.activeVar = [...activeVar, variable];
    this.varListModel.cachedVar = [...cachedVar.filter(({ id }) => id !== variable.id), variable];
    return true;
  }
  addVar(variable: BatchVariable): void {
    if (this.add(variable)) this.updateProjectTabChanged();
  }

  removeVars(ids: readonly string[]): void {
    const stays = ({ id }: BatchVariable) => !ids.includes(id);
    this.varListModel.activeVar = this.varListModel.activeVar.filter(stays);
    this.varListModel.cachedVar = this.varListModel.cachedVar.filter(stays);
    this.updateProjectTabChanged();
  }

  updateVar(id: string, fields: Partial<BatchVariable>): void {
    this.fillVar(id, fields);
    this.updateProjectTabChanged();
  }

  /** What the canvas tells of a variable is no change of it. */
  fillVar(id: string, fields: Partial<BatchVariable>): void {
    this.#replaceVariables(variable => (variable.id === id ? { ...variable, ...fields } : variable));
  }

  /** Notes how the variables' elements lie on the wizard's canvas, before values take their places. */
  notePlaces(attrOf: (id: string) => Record<string, any> | null): void {
    this.#replaceVariables(variable => ({ ...variable, originAttr: attrOf(variable.id) }));
  }

  #replaceVariables(change: (variable: BatchVariable) => BatchVariable): void {
    const changed = new Map(this.varListModel.cachedVar.map(variable => [variable.id, change(variable)]));
    this.varListModel.cachedVar = [...changed.values()];
    this.varListModel.activeVar = this.varListModel.activeVar.map(({ id }) => changed.get(id)!);
  }

  // ---- elements come and go

  /** A variable waits for its element to come back. With `refresh`, as the canvas is now. */
  syncVarListWithCanvas(refresh = false): void {
    const active = this.#variablesOf((refresh && this.#elements()) || (this.canvasData?.displays ?? []));
    if (active.length || this.varList.length) this.varListModel.activeVar = active;
  }

  /**
   * Those that the project's file keeps. What masks a picture is an element again once it is released, and what can't be
   * shown now, since its own picture is out of reach, may be one the next time.
   */
  get storedVariables(): BatchVariable[] {
    const canvas = QCanvasManager.getCanvas(this.canvasId);
    return canvas ? this.#variablesOf(withMasks(canvas.storedElements())) : this.varList;
  }

  /** Also what is being edited, which is no element until that ends. */
  #elements(): { id?: string }[] | undefined {
    const canvas = QCanvasManager.getCanvas(this.canvasId);
    return canvas && [...canvas.getInteractiveElements(), ...canvas.editedElements()];
  }
  #variablesOf(elements: readonly { id?: string }[]): BatchVariable[] {
    const ids = new Set(elements.map(({ id }) => id));
    return this.varListModel.cachedVar.filter(({ id }) => ids.has(id));
  }
}
