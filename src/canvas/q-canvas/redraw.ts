/*
 * Redraws the canvas after an undo or redo by comparing the ids that are present with those the
 * top record of the operation stack calls for. Surplus elements are removed, changed ones are
 * rewritten in place, and missing ones are rebuilt from their newest snapshot; order, selection
 * and the change report follow. The stack must have moved before `redrawFrom` runs, because both
 * the wanted ids and the snapshots are looked up from its present top. Without a top record the
 * canvas is cleared instead.
 */
import { cloneDeep, omit } from 'lodash-es';
import type { ElementRecord, OperationRecord, SceneElement } from '../contracts';
import { DISPLAY_CONTAINER, EDIT_MODE, SUB_EDIT_MODE } from '../enums';
import type { DisplayStyle } from '../model/record';
import type { SceneNode } from '../scene';
import { elementsBeingEdited, idsOf } from './display-layer';
import type { QCanvas } from './q-canvas';

export interface RedrawResult {
  addEles: string[];
  updateEles: string[];
  removeEles: string[];
}

/** Brings the canvas to the state of the record that is on top now; `moved` is the one just undone or redone. */
export function redrawFrom(
  canvas: QCanvas,
  changed: Set<string>,
  isRedo: boolean,
  moved: OperationRecord,
): RedrawResult {
  const present = elementsById(canvas);
  const target = canvas.operationStack.top;
  if (!target) return clearCanvas(canvas, [...present.keys()]);
  const texture = !!moved.effectData?.texture;
  // If no record names its ids, the present ones count as wanted, so nothing is removed or brought
  // back. Otherwise, with a and b present and b and c wanted, a is surplus and c is missing.
  const wanted = idsOfState(canvas, target) ?? new Set(present.keys());
  const surplus = [...present.keys()].filter(id => !wanted.has(id));
  const missing = [...wanted].filter(id => !present.has(id));

  const removed = surplus.flatMap(id => present.get(id)!);
  // These records are taken while the elements are still on the canvas, since the report at the
  // end has to describe them after they are gone.
  const removedRecords = canvas.recordsOf(removed, { texture });
  if (removed.length) {
    canvas.removeElements(removed);
    canvas.updateEditMode(EDIT_MODE.SELECT);
  }
  // A changed id that is missing gets an empty list here and is left to `bringBack`; one that was
  // just removed is sorted out by the `destroyed` check in `restoreSingle`.
  for (const id of changed) restoreSingle(canvas, id, present.get(id) ?? [], isRedo);

  // Copies, so that later edits of the live maps don't reach back into the stored record.
  canvas.layerMap = cloneDeep(target.layerData ?? {});
  canvas.groupMap = cloneDeep(target.groupData ?? {});
  // The empty list matters: without any tags `executeSelect` would hold on to the groups that were
  // selected before.
  const selectedTags = (isRedo ? moved.nextSelectedGroupTags : moved.prevSelectedGroupTags) ?? [];
  const created = missing.flatMap(id => bringBack(canvas, id, moved));
  dropInvalid(canvas, created);
  applyOrder(canvas, target.zOrderImage ?? {});

  const selectedIds = (isRedo ? moved.nextSelectedIDs : moved.prevSelectedIDs) ?? [];
  canvas.executeSelect(canvas.getViewportDisplayObjects(selectedIds), selectedTags);
  const touched = [...new Set([...idsOf(created), ...changed])];
  canvas.reportChange(texture ? 'texture' : 'all', {
    fromTransformer: false,
    selectedJSON: [...canvas.getMultiDisplayJSON(touched, { texture }), ...removedRecords],
  });
  return {
    addEles: idsOf(created),
    updateEles: [...changed].filter(id => !surplus.includes(id)),
    removeEles: surplus,
  };
}

function elementsById(canvas: QCanvas): Map<string, SceneElement[]> {
  // Several elements may share an id, so each id maps to a list, and a surplus id takes all of its
  // elements along.
  const present = new Map<string, SceneElement[]>();
  for (const element of [...canvas.getInteractiveElements(), ...elementsBeingEdited(canvas)])
    present.set(element.id, [...(present.get(element.id) ?? []), element]);
  return present;
}

/** Steps inside an element name no elements: those of the step below are still there. */
function idsOfState({ operationStack: stack }: QCanvas, target: OperationRecord): Set<string> | undefined {
  if (target.allIDs) return target.allIDs;
  // Walks back to the newest step that names ids. If the last two steps name none and the one
  // before holds a and b, the answer is a and b.
  return (stack.undoStack.findLast(step => step.allIDs) ?? stack.initOperation)?.allIDs;
}

function restoreSingle(canvas: QCanvas, id: string, elements: readonly SceneElement[], isRedo: boolean): void {
  // Destroyed elements don't count. If more than one live element is left, none is restored,
  // because the id doesn't tell which of them the snapshot belongs to.
  const [element, ...others] = elements.filter(({ destroyed }) => !destroyed);
  if (others.length) console.warn('find redundant elements', id);
  const attributes = element && !others.length ? findAttributes(canvas, id) : undefined;
  if (attributes) restore(canvas, element, attributes, isRedo);
}

/** An element that isn't there any more, as it was in the state that is on top now. */
function bringBack(canvas: QCanvas, id: string, moved: OperationRecord): SceneElement[] {
  // The step just moved serves as a last resort, for an element that no record still on the stack
  // describes.
  const attributes = findAttributes(canvas, id) ?? moved.curAttributes?.get(id);
  if (!attributes) {
    console.warn('can not find attributes for', id);
    return [];
  }
  const inTempLayer = moved.subMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT;
  return canvas.addDisplayToContainerByJSON([attributes], {
    createNewID: false,
    createNewGroupTag: false,
    ignoreUpdateZOrder: true,
    formHistory: true,
    container: inTempLayer ? DISPLAY_CONTAINER.TEMP_LAYER : DISPLAY_CONTAINER.VIEWPORT,
  });
}

function clearCanvas(canvas: QCanvas, ids: string[]): RedrawResult {
  if (ids.length) canvas.removeElements(ids);
  canvas.updateEditMode(EDIT_MODE.SELECT);
  canvas.curDisplayObject = undefined;
  canvas.layerMap = {};
  canvas.reportChange('all', { fromTransformer: false });
  return { addEles: [], updateEles: [], removeEles: ids };
}

/** How an element was in the state that is on top now: its newest snapshot below, in the look of its processing. */
function findAttributes({ operationStack: stack, processingLooks }: QCanvas, id: string): ElementRecord | undefined {
  // Searched from new to old: the top, the undo stack backwards, then the initial record. The
  // stack is copied first because `reverse` works in place and would turn the history round.
  const record = [stack.top, ...[...stack.undoStack].reverse(), stack.initOperation].find(step =>
    step?.curAttributes?.has(id),
  );
  const snapshot = record?.curAttributes?.get(id);
  // The processing look is spread last and so wins over the snapshot; an id without one adds
  // nothing.
  return snapshot && { ...snapshot, ...processingLooks.get(id) };
}

function restore(canvas: QCanvas, element: SceneElement, attributes: ElementRecord, isRedo: boolean): void {
  (element as { updateData?(record: ElementRecord, isRedo: boolean): void }).updateData?.(attributes, isRedo);
  // A record leaves alone what it doesn't say: what came with the undone step has to go first.
  Object.assign(element, { name: attributes.name, customData: {} });
  forgetGradients(element);
  canvas.applyRecordTo(element, attributes);
  canvas.reportAwaitedPicture(element);
  dropInvalid(canvas, [element]);
}

/** Paints are read into the present ones, where another gradient would leave its traces. */
function forgetGradients(node: SceneNode & { displayStyle?: DisplayStyle }): void {
  const { displayStyle } = node;
  if (displayStyle) {
    const { fill, stroke } = displayStyle;
    node.displayStyle = {
      ...(fill && { fill: omit(fill, 'gradient') }),
      ...(stroke && { stroke: omit(stroke, 'gradient') }),
    };
  }
  node.children.forEach(forgetGradients);
}

function dropInvalid(canvas: QCanvas, elements: SceneElement[]): void {
  // Only an explicit `false` removes an element; one that lacks the check stays.
  for (const element of elements) if (element.isVaild?.() === false) canvas.removeDisplay(element);
}

function applyOrder(canvas: QCanvas, orders: Record<string, number>): void {
  canvas.zOrderImage = orders;
  const elements = canvas.getInteractiveElements();
  // An element the record doesn't list keeps its order. This has to precede the two refreshes,
  // which work on the new numbers.
  for (const element of elements) element.zOrder = orders[element.id] ?? element.zOrder;
  canvas.refreshGroupOrder(elements);
  canvas.refreshDisplayListZOrder();
}
