/*
 * Rewrites the canvases of a file in place into the form that this version writes, and gathers the
 * texts whose fonts can't be found. One Migration serves the whole file: renew takes a canvas,
 * renews its records one by one and rebuilds its group data from them, and texts pass through the
 * same steps whether they stand alone or mask a bitmap. The result is shared by all canvases, so
 * its flags and lists sum up the file.
 */
import { compareVersion } from '@/protocol/versions';
import type { GroupEntry, GroupMap } from '../contracts';
import { defaultGroupEntry, isGroupTag } from '../grouping';
import { withMasks, type ElementRecord } from '../model/record';
import { FontSource } from '../model/text/text-style';
import { joinFilterLists } from './filter-lists';
import type { CanvasRecord } from './stored-canvas';
import {
  getFontAttrs,
  pickMigrationLayerColor,
  replaceGreyLayerData,
  replaceGreyLayerTag,
  scaleTextSpacing,
  ungroupSingleMemberTags,
  UNKNOWN_VERSION,
  type FontAttrs,
} from './stored-record-routines';

/**
 * Both text and picture are the very records that stand in the canvas, so a change to them reaches
 * it.
 */
export interface LostFontText {
  canvasIndex: number;
  canvasId: string;
  displayIndex: number;
  text: ElementRecord;
  fontAttrs: FontAttrs;
  /** The record that the text is a mask of. */
  picture?: ElementRecord;
}

/**
 * One adapted text is enough to set hasBetaText, and one unsuitable text clears supportTextToPath;
 * without texts they stay false and true. A font family is listed once, however many texts lack
 * it.
 */
export interface MigrationResult {
  hasBetaText: boolean;
  supportTextToPath: boolean;
  lossFonts: Set<string>;
  lossFontTextInfos: LostFontText[];
}

export interface TextLayoutReader {
  isTextNeededAdapt(record: ElementRecord): boolean;
  adaptQText(record: ElementRecord): ElementRecord;
  detectSupportTextToPath(record: ElementRecord): boolean;
}

/** This build wrote bitmaps whose sharpness counted from another zero. */
const SHARPNESS_VERSION = '2.0.77-calderzenth';

/** The group of an element as its canvas has stored it, completed. */
function storedGroup(canvas: CanvasRecord, groupTag: string): GroupEntry {
  // A tag without stored data gets the defaults, with zOrder left undefined. A stored false is
  // kept, since only null and undefined fall back.
  const { groupName, visible, enableTransform, zOrder } = canvas.groupData?.[groupTag] ?? {};
  const entry = defaultGroupEntry(groupTag);
  return {
    groupName: groupName ?? entry.groupName,
    groupTag,
    visible: visible ?? entry.visible,
    enableTransform: enableTransform ?? entry.enableTransform,
    zOrder,
  };
}

interface FontLookup {
  getFont(attrs: FontAttrs): unknown;
}

type TextPlace = Omit<LostFontText, 'text' | 'fontAttrs'>;

/** Brings canvases of a file to what this version writes, one after the other. */
class Migration {
  readonly result: MigrationResult = {
    hasBetaText: false,
    supportTextToPath: true,
    lossFonts: new Set(),
    lossFontTextInfos: [],
  };

  constructor(
    private readonly fonts: FontLookup,
    private readonly textLayout: TextLayoutReader,
    private readonly types: { TEXT: string; BITMAP: string },
    /** Of the program that wrote the file. */
    private readonly version: string,
  ) {}

  renew(canvas: CanvasRecord, canvasIndex: number): void {
    const displays = (canvas.displays ??= []);
    if (this.#isOlder(canvas, '2.0.0')) ungroupSingleMemberTags(canvas);
    replaceGreyLayerData(canvas);
    const hasOldSpacing = this.#isOlder(canvas, '1.3.0');
    const groupData: GroupMap = {};
    displays.forEach((stored, displayIndex) => {
      const place = { canvasIndex, canvasId: canvas.id, displayIndex };
      // Joining the filter lists of a bitmap makes a new record, so the result has to be put back
      // into the list.
      const record = (displays[displayIndex] = this.#renewElement(stored, hasOldSpacing, place));
      const { groupTag } = record;
      if (isGroupTag(groupTag)) groupData[groupTag] = storedGroup(canvas, groupTag);
    });
    // Only groups that an element still names are carried over; entries without members are
    // dropped.
    canvas.groupData = groupData;
    for (const layer of Object.values(canvas.layerData ?? {})) layer.visible ??= true;
  }

  #isOlder(canvas: CanvasRecord, than: string): boolean {
    // With an unknown version the steps for old files are skipped.
    if (this.version === UNKNOWN_VERSION) return false;
    // An application may count its versions anew; what form a canvas has, it says itself.
    const versions = [this.version, String(canvas.extendInfo?.version ?? this.version)];
    // Both versions must be older: a file of 1.2.0 with a canvas of 2.1.0 doesn't count as older
    // than 2.0.0.
    return versions.every(one => compareVersion(one, than) === -1);
  }

  #renewElement(stored: ElementRecord, hasOldSpacing: boolean, place: TextPlace): ElementRecord {
    // Comes before the filter lists are joined, so that the new record of a bitmap takes over
    // these changes.
    for (const part of withMasks([stored])) {
      pickMigrationLayerColor(part);
      replaceGreyLayerTag(part);
    }
    const record = stored.type === this.types.BITMAP ? joinFilterLists(stored) : stored;
    if (record.type === this.types.TEXT) this.#renewText(record, hasOldSpacing, place);
    else if (record.type === this.types.BITMAP) {
      // A missing sharpness counts as 0 and becomes 50.
      if (this.version === SHARPNESS_VERSION) record.sharpness = (record.sharpness ?? 0) + 50;
      if (record.mask?.type === this.types.TEXT)
        this.#renewText(record.mask, hasOldSpacing, { ...place, picture: record });
    }
    record.visibleState ??= true;
    record.enableTransform ??= true;
    // Needs enableTransform filled in first: a record with neither value ends up movable and
    // unlocked, one with a stored false ends up locked.
    record.lockState ??= !record.enableTransform;
    return record;
  }

  #renewText(text: ElementRecord, hasOldSpacing: boolean, place: TextPlace): void {
    const { result, textLayout } = this;
    if (textLayout.isTextNeededAdapt(text)) {
      // Assigned into the same object, because the canvas or the masked picture holds on to it.
      Object.assign(text, textLayout.adaptQText(text));
      result.hasBetaText = true;
    }
    // Asked after the adaptation, and no more once a text has said no.
    if (result.supportTextToPath) result.supportTextToPath = textLayout.detectSupportTextToPath(text);
    if (text.style) text.style.fontSource ||= FontSource.SYSTEM;
    if (hasOldSpacing) scaleTextSpacing(text);
    // Read after the adaptation, so the font looked up is the one that the renewed text names.
    const fontAttrs = getFontAttrs(text);
    if (this.fonts.getFont(fontAttrs)) return;
    result.lossFonts.add(fontAttrs.fontFamily);
    result.lossFontTextInfos.push({ ...place, text, fontAttrs });
  }
}

/** Brings the canvases of a file to what this version writes, in place, and says which fonts are missing. */
export function checkAndPreprocessDisplays(
  canvases: CanvasRecord[],
  fontManager: FontLookup,
  textLayout: TextLayoutReader,
  types: { TEXT: string; BITMAP: string },
  version: string,
): MigrationResult {
  const migration = new Migration(fontManager, textLayout, types, version);
  canvases.forEach((canvas, index) => migration.renew(canvas, index));
  return migration.result;
}
