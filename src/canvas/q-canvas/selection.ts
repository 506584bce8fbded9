/*
 * Decides which elements and which groups are selected, and passes moves and flips on to them. The
 * list of selected elements lives in the transformer, while the canvas keeps the tags of the
 * groups that are selected as groups. Clicks, areas and id lists are turned into elements plus
 * tags, which go through `executeSelect`; it brings tags, frame and lock look into agreement.
 * While a sub-edit mode is active, `executeSelect` hands the elements to that mode instead and
 * leaves tags and frame alone.
 */
import { partition } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import type { ElementRecord, InteractiveElementOptions, SceneElement } from '../contracts';
import { EDIT_MODE, HANDLE_MODE, SUB_EDIT_MODE, VectorModel } from '../enums';
import { byGroupTag, defaultGroupEntry, descending, isGroupTag } from '../grouping';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/** A selection frame narrower than this, in screen pixels, is a click: it takes the topmost element only. */
const CLICK_FRAME_SIZE = 5;

/** What is selected, and how that changes. */
export class SelectionMixin {
  // ---- selecting

  get selected(): SceneElement[] {
    return (this as unknown as QCanvas).transformer.selected;
  }
  set selected(elements: SceneElement[]) {
    // Assigning passes no tags, so groups that were selected stay so as long as one of the new
    // elements carries their tag.
    (this as unknown as QCanvas).executeSelect(elements);
  }

  /** `groupTags`: which groups are selected as groups; without them, those that already were. */
  executeSelect(this: QCanvas, elements: SceneElement[], groupTags?: readonly unknown[] | null): void {
    this.endTryingOn();
    const { curSubEditMode } = this.modeManager;
    if (curSubEditMode) {
      curSubEditMode.setSelected(elements);
      return;
    }
    // What the pointer has moved so far stays a step of its own.
    this.transformer.endDrag();
    // A tag survives only if a selected element carries it. With g1 and g2 selected before and
    // only members of g1 in the new list, g1 alone is left.
    const carried = new Set<unknown>(elements.map(({ groupTag }) => groupTag));
    this.selectedGroupTags = [...(groupTags ?? this.selectedGroupTags)].filter(
      (tag): tag is string => typeof tag === 'string' && isGroupTag(tag) && carried.has(tag),
    );
    for (const plugin of this.plugins) plugin.setGroupSelection?.(this.selectedGroupTags, this.groupMap);
    this.transformer.setGroupSelection(this.selectedGroupTags, this.groupMap);
    this.transformer.selected = elements;
    // Has to follow the assignment, because the look depends on what is selected now.
    this.refreshLockStyle();
  }

  /**
   * Unlike `executeSelect`, this doesn't turn to a sub-edit mode: it empties the frame and the
   * tags directly.
   */
  clearSelected(this: QCanvas): void {
    this.endTryingOn();
    this.transformer.endDrag();
    this.selectedGroupTags = [];
    this.transformer.setGroupSelection(this.selectedGroupTags, this.groupMap);
    this.transformer.clear();
  }

  selectSpecDisplays(this: QCanvas, ids: string[]): void {
    this.updateSelectedByIds(ids);
  }

  /** `groupTags` are selected as groups; without them, every group that is wholly among the elements. */
  updateSelectedByIds(this: QCanvas, ids: ElementQuery = [], groupTags?: string[], withKey?: boolean): void {
    // `null` selects nothing, just as an empty list does.
    const elements = ids ? this.getViewportDisplayObjects(ids) : [];
    const last = elements.at(-1);
    if (withKey !== undefined) this.isMutilSelectWithShift = withKey;
    // An empty selection leaves the former key in place.
    if (last) this.lastSelectedKey = isGroupTag(last.groupTag) ? last.groupTag : last.id;
    // The tags are worked out here because `executeSelect` would otherwise fall back on those of
    // the previous selection.
    this.executeSelect(elements, groupTags ?? this.wholeGroupsIn(elements));
  }

  wholeGroupsIn(this: QCanvas, elements: SceneElement[]): string[] {
    const chosen = byGroupTag(elements.filter(({ groupTag }) => isGroupTag(groupTag)));
    if (!chosen.size) return [];
    const all = byGroupTag(this.getInteractiveElements());
    // Compares counts, so the given list must hold no element twice. Two chosen out of a group of
    // three don't make it whole; all three do.
    return [...chosen].flatMap(([tag, members]) => (members.length === all.get(tag)?.length ? tag : []));
  }

  getSelectedData(this: QCanvas, { texture = false } = {}): ElementRecord {
    const { selected, transformer } = this;
    const selectedJSON = this.recordsOf(selected, { texture });
    let { groupJSON } = transformer;
    // A single element adds its own fields to the frame's data, but position, size and angle stay
    // those of the frame.
    if (selected.length === 1) {
      const { x: _x, y: _y, width: _width, height: _height, angle: _angle, ...own } = selectedJSON[0];
      groupJSON = { ...groupJSON, ...own };
    }
    return {
      canvasId: this.id,
      selectedJSON,
      isGroup: this.selectedGroupTags.length > 0,
      groupNum: this.selectedGroupTags.length,
      selectedLength: new Set(selected.map(({ groupTag }) => groupTag)).size,
      groupJSON,
      bitmapMask: this.getBitmapMaskState(),
    };
  }

  /** Takes the element's group out of the list, or adds it. */
  invertSelect(
    this: QCanvas,
    element: SceneElement,
    list: SceneElement[],
    targets = byGroupTag(this.getSelectionActiveTargets()),
  ): SceneElement[] {
    // Changes `list` in place and the group tags on the canvas at once. The frame learns of
    // neither until the caller passes both to `executeSelect`, as `selectAreaElements` does.
    const { groupTag, id } = element;
    const group = targets.get(groupTag) ?? [element];
    const grouped = isGroupTag(groupTag);
    if (list.includes(element)) {
      const rest = list.filter(other => !group.includes(other));
      // Refills the same array instead of making a new one, since the caller goes on with its own
      // reference.
      list.splice(0, list.length, ...rest);
      if (grouped) this.selectedGroupTags = this.selectedGroupTags.filter(tag => tag !== groupTag);
      // The key moves to the first of what remains in descending order; with nothing left it stays
      // as it was. The sort also reorders the caller's list.
      const front = list.sort(descending)[0];
      if (front) this.lastSelectedKey = isGroupTag(front.groupTag) ? front.groupTag : front.id;
      return list;
    }
    // Adds just the members that are not in the list yet, so a group that was partly selected is
    // completed without duplicates.
    list.push(...group.filter(member => !list.includes(member)));
    if (grouped && !this.selectedGroupTags.includes(groupTag)) {
      this.selectedGroupTags = [...this.selectedGroupTags, groupTag];
      this.lastSelectedKey = groupTag;
    } else this.lastSelectedKey = id;
    return list;
  }

  selectAreaElements(this: QCanvas, start: PointLike, end: PointLike, invert = false): void {
    // Kept unfiltered beside `candidates`: hidden or locked members can't be hit themselves, but
    // they come along with a group that is.
    const targets = this.getSelectionActiveTargets();
    const candidates = targets.filter(({ visible, enableTransform }) => visible && enableTransform);
    let hits = this.viewport.getRegionalElements(start, end, candidates) ?? [];
    if (!hits.length) {
      // In multi-select mode a frame that meets nothing leaves the selection untouched.
      if (!this.isMultiSelectMode && this.selected.length) this.clearSelected();
      return;
    }
    // Measured in screen pixels so that zoom doesn't shift the limit: at scale 2, a frame 3 units
    // wide is 6 pixels and not a click.
    const from = this.viewport.toGlobal(start);
    const to = this.viewport.toGlobal(end);
    const clickLike = Math.abs(to.x - from.x) < CLICK_FRAME_SIZE || Math.abs(to.y - from.y) < CLICK_FRAME_SIZE;
    if (clickLike) hits = [...hits].sort(descending).slice(0, 1);

    const groups = byGroupTag(targets);
    // One hit stands for its whole group. If two members were both inverted, the second would undo
    // the first.
    const firstOfGroup = [...byGroupTag(hits).values()].map(([hit]) => hit);
    if (invert) {
      // A copy, because `invertSelect` splices the list it gets and the selection itself should
      // change only through `executeSelect`.
      const list = [...this.selected];
      for (const hit of firstOfGroup) this.invertSelect(hit, list, groups);
      this.executeSelect(list, this.selectedGroupTags);
      return;
    }
    const chosen = firstOfGroup.flatMap(hit => groups.get(hit.groupTag) ?? [hit]).sort(descending);
    const [first] = hits;
    this.lastSelectedKey = isGroupTag(first.groupTag) ? first.groupTag : first.id;
    // Tags of ungrouped elements are among these too; `executeSelect` filters them out.
    this.executeSelect(chosen, [...new Set(chosen.map(({ groupTag }) => groupTag))]);
  }

  selectAll(this: QCanvas, { includeLock = false, includeHidden = false } = {}): void {
    const mode = this.modeManager.curSubEditMode;
    // The pen has nothing to select.
    if (this.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR && mode?.curPlugin?.model === VectorModel.ADD) return;
    if (mode?.selectAll) {
      mode.selectAll();
      return;
    }
    const isAllowed = ({ visible, enableTransform }: { visible: boolean; enableTransform: boolean }) =>
      (visible || includeHidden) && (enableTransform || includeLock);
    // Ungrouped elements are judged singly. A group needs an entry that is allowed, or the default
    // one if the map has none, and at least one allowed member.
    const [groups, others] = partition([...byGroupTag(this.getSelectionActiveTargets())], ([tag]) => isGroupTag(tag));
    // Whoever selects a group has all its members, also those that are hidden or locked themselves.
    const chosen = groups.filter(
      ([tag, members]) => isAllowed(this.groupMap[tag] ?? defaultGroupEntry(tag)) && members.some(isAllowed),
    );
    this.executeSelect(
      [...others.flatMap(([, members]) => members.filter(isAllowed)), ...chosen.flatMap(([, members]) => members)],
      chosen.map(([tag]) => tag),
    );
  }

  /** The elements that may be selected now. */
  getSelectionActiveTargets(this: QCanvas, options?: InteractiveElementOptions): SceneElement[] {
    // While a bitmap mask is edited, its own targets are the answer and the options have no say.
    if (this.editMode === EDIT_MODE.BITMAP_MASK && this.bitmapMaskEditing)
      return this.bitmapMaskEditing.selectionTargets;
    // Locked elements are left out only if the caller asks for it and selecting locked ones is not
    // enabled.
    const filters = options && { ...options, excludeLock: options.excludeLock && !this.lockSelectEnabled };
    const scope = this.modeManager.curSubEditMode?.selectScope;
    // A list from the sub-edit mode is final and is not filtered further; any other scope just
    // narrows the viewport's search.
    if (Array.isArray(scope)) return scope;
    return this.viewport.getInteractiveElements({ ...filters, ...(scope && { scope }) }) ?? [];
  }

  isSelectGroup(this: QCanvas, list = this.selected): boolean {
    const [first] = list;
    if (!first) return false;
    const { groupTag } = first;
    // A single element must belong to a group, and several must share the tag of the first. The
    // next line then asks for completeness, so a alone out of a and b gives `false`.
    if (list.length === 1 ? !isGroupTag(groupTag) : list.some(element => element.groupTag !== groupTag)) return false;
    return this.getGroupElements(first).every(member => list.includes(member));
  }

  get selectedGroupBoundCenter(): PointLike {
    const { x, y } = (this as unknown as QCanvas).transformer.worldGroupBoundsCenter;
    return { x, y };
  }

  // ---- changing the selection

  translateSelected(this: QCanvas, delta: PointLike): void {
    if (!this.selected.length) return;
    if (this.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR) {
      this.modeManager.curSubEditMode?.curPlugin?.translateSelected?.(delta);
      // This path reports a change but makes no commit here, unlike the ordinary move below.
      this.reportChange('matrix');
      return;
    }
    // Checked after the vector editor's branch, so moves inside that editor don't depend on it.
    if (!this.isEnableTransform()) return;
    this.transformer.translateSelected({ deltaX: delta.x, deltaY: delta.y });
    this.reportCommit({ type: 'matrix' });
  }

  flipSelected(this: QCanvas, flip: { flipX?: boolean; flipY?: boolean }): void {
    if (!this.selected.length || !this.isEnableTransform()) return;
    this.transformer.flipSelected(flip);
    this.reportCommit({ type: 'matrix' });
  }

  /** The frame takes its locked look when nothing in it may be transformed. */
  refreshLockStyle(this: QCanvas): void {
    const { transformer } = this;
    transformer.changeMode(this.isEnableTransform() ? transformer.defaultHandleMode : HANDLE_MODE.lock);
  }
}
