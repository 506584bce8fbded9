/*
 * Holds the attribute values that a panel shows, a flag that disables the panel, and the grouped
 * font list. Changes come in as partial records and are written key by key into one reactive
 * object, which a reset refills with defaults. Fonts are read on request, and read again after a
 * search for the fonts of records if the list was there already.
 */
import { isPlainObject, merge } from 'lodash-es';
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import type { GroupedFontList } from '@/fonts';
import { fontManager } from '../fonts';

export interface DisplayAttributes {
  id: string;
  x: number;
  y: number;
  width: number;
  height: number;
  angle: number;
  radius: number;
  maxRadius: number | null;
  fill: boolean;
  type: string;
  lockRatio: boolean;
  filterList: string[];
  sharpness: number;
  saturation: number;
  brightness: number;
  contrast: number;
  temperature: number;
  tone: number;
  grayValue: [number, number];
  style: Record<string, any>;
  [attribute: string]: any;
}

/**
 * A function, so that each call makes new arrays and a new `style`. With one shared constant, a
 * change to the panel's values would alter the defaults as well.
 */
export const getDefaultAttrs = (): DisplayAttributes => ({
  id: '',
  x: 0,
  y: 0,
  width: 0,
  height: 0,
  angle: 0,
  radius: 0,
  maxRadius: null,
  fill: false,
  type: '',
  lockRatio: false,
  filterList: [],
  sharpness: 50,
  saturation: 0,
  brightness: 0,
  contrast: 0,
  temperature: 0,
  tone: 0,
  grayValue: [0, 255],
  style: {},
});

/** The attribute panel of the selected element. */
export const useDisplayStore = defineStore('displayStore', () => {
  const disabled = ref(true);
  const lockScale = ref(false);
  const attrs = ref(getDefaultAttrs());
  // Shallow: a new list has to be assigned as a whole, since changes inside it trigger no update.
  const fonts = shallowRef<GroupedFontList>({});
  const fontLoaded = ref(false);

  /** Objects are copied: those given belong to records that others hold. */
  const objectAt = (key: string) => (isPlainObject(attrs.value[key]) ? attrs.value[key] : {});

  // Merges one level deep. If `style` is `{a: 1, b: {c: 1}}`, the change `{style: {b: {d: 2}}}`
  // leaves `{a: 1, b: {d: 2}}`. Arrays and null replace the old value.
  function updateDisplayAttrs(changes: Record<string, any>): void {
    for (const [key, value] of Object.entries(changes))
      attrs.value[key] = isPlainObject(value) ? { ...objectAt(key), ...value } : value;
  }

  // Merges at all depths: the same change would leave `b` as `{c: 1, d: 2}`. Nested arrays merge
  // by index, so `[9]` over `[1, 2]` gives `[9, 2]`, and an undefined inside the value keeps what
  // was there.
  function updateDisplayAttrValue({ key, value }: { key: string; value: any }): void {
    attrs.value[key] = isPlainObject(value) ? merge({}, objectAt(key), value) : value;
  }

  function enableDisplayPanel(): void {
    disabled.value = false;
  }
  // The values stay, unlike in `resetDisplayPanelAttrs`.
  function disableDisplayPanel(): void {
    disabled.value = true;
  }
  function resetDisplayPanelAttrs(): void {
    disabled.value = true;
    Object.assign(attrs.value, getDefaultAttrs());
  }

  function updateFontList(list: GroupedFontList): void {
    fonts.value = list;
    fontLoaded.value = true;
  }
  async function listDisplayFonts(): Promise<void> {
    updateFontList(await fontManager().getGroupedFontList());
  }
  /** Before stored texts are shown. Fonts that have been installed since the list was read join it. */
  async function findFontsOf(records: ElementRecord[]): Promise<void> {
    await fontManager().findFontsOf(records);
    // Before the first reading there is nothing to renew.
    if (fontLoaded.value) await listDisplayFonts();
  }

  return {
    disabled,
    lockScale,
    attrs,
    fonts,
    fontLoaded,
    setDisplayPanelAttrs: updateDisplayAttrs,
    updateDisplayAttrs,
    updateDisplayAttrValue,
    enableDisplayPanel,
    disableDisplayPanel,
    resetDisplayPanelAttrs,
    updateFontList,
    listDisplayFonts,
    findFontsOf,
  };
});
