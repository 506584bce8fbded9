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

export interface LostFontText {
  canvasIndex: number;
  canvasId: string;
  displayIndex: number;
  text: ElementRecord;
  fontAttrs: FontAttrs;
  /** The record that the text is a mask of. */
  picture?: ElementRecord;
}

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

/** Brings the canvases of a file to what this version writes, in place, and says which fonts are missing. */
export function checkAndPreprocessDisplays(
  canvases: CanvasRecord[],
  fontManager: { getFont(attrs: FontAttrs): unknown },
  textLayout: TextLayoutReader,
  types: { TEXT: string; BITMAP: string },
  version: string,
): MigrationResult {
  const result: MigrationResult = {
    hasBetaText: false,
    supportTextToPath: true,
    lossFonts: new Set(),
    lossFontTextInfos: [],
  };

  function readText(
    text: ElementRecord,
    hasOldSpacing: boolean,
    place: Omit<LostFontText, 'text' | 'fontAttrs'>,
  ): void {
    if (textLayout.isTextNeededAdapt(text)) {
      Object.assign(text, textLayout.adaptQText(text));
      result.hasBetaText = true;
    }
    if (result.supportTextToPath) result.supportTextToPath = textLayout.detectSupportTextToPath(text);
    if (text.style) text.style.fontSource ||= FontSource.SYSTEM;
    if (hasOldSpacing) scaleTextSpacing(text);
    const fontAttrs = getFontAttrs(text);
    if (fontManager.getFont(fontAttrs)) return;
    result.lossFonts.add(fontAttrs.fontFamily);
    result.lossFontTextInfos.push({ ...place, text, fontAttrs });
  }

  canvases.forEach((canvas, canvasIndex) => {
    const displays = (canvas.displays ??= []);
    // An application may count its versions anew; what form a canvas has, it says itself.
    const versions = [version, String(canvas.extendInfo?.version ?? version)];
    const isOlder = (than: string) =>
      version !== UNKNOWN_VERSION && versions.every(one => compareVersion(one, than) === -1);
    if (isOlder('2.0.0')) ungroupSingleMemberTags(canvas);
    replaceGreyLayerData(canvas);
    const hasOldSpacing = isOlder('1.3.0');
    const groupData: GroupMap = {};

    displays.forEach((stored, displayIndex) => {
      let record = stored;
      for (const part of withMasks([record])) {
        pickMigrationLayerColor(part);
        replaceGreyLayerTag(part);
      }
      const place = { canvasIndex, canvasId: canvas.id, displayIndex };
      if (record.type === types.TEXT) readText(record, hasOldSpacing, place);
      else if (record.type === types.BITMAP) {
        record = displays[displayIndex] = joinFilterLists(record);
        if (version === SHARPNESS_VERSION) record.sharpness = (record.sharpness ?? 0) + 50;
        if (record.mask?.type === types.TEXT) readText(record.mask, hasOldSpacing, { ...place, picture: record });
      }
      const { groupTag } = record;
      if (isGroupTag(groupTag)) groupData[groupTag] = storedGroup(canvas, groupTag);
      record.visibleState ??= true;
      record.enableTransform ??= true;
      record.lockState ??= !record.enableTransform;
    });

    canvas.groupData = groupData;
    for (const layer of Object.values(canvas.layerData ?? {})) layer.visible ??= true;
  });
  return result;
}
