export * from './types';
export { createFontEnvironment, type FontBridge } from './font-environment';
export * from './font-options';
export { createFontRecordStore } from './font-record-store';
export type { StoredFontRecords } from './font-records';
export { FontService } from './font-service';
export * from './lost-fonts';
export * from './merge-attributes';
export { getTextFontAttrs, textFontAttrsToFontData } from './text-font-attributes';
