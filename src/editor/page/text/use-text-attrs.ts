/*
 * Merges the attributes of the selected texts into one set and derives from it what the text
 * fields show: common values, whether they differ, and the font choices. The rest hangs on
 * `merged` or the display and locale stores through computed values, so it follows the selection
 * and the loaded fonts.
 */
import { computed } from 'vue';
import {
  DEFAULT_TEXT_ATTRIBUTES,
  getFontFamilyOptGroups,
  getFontSubfamilyOpts,
  mergeMultiObjAttrs,
  TextAttrsPaths,
  type FontSource,
} from '@/fonts';
import { fontManager } from '@/project/fonts';
import { useDisplayStore } from '@/project/stores/display-store';
import { useLocaleStore } from '@/project/stores/locale-store';
import { toFontFamilyOptValue } from '@/project/text-attributes';
import { t, translate } from '@/texts';
import { selectedTexts } from '@/editor/commands/text-change';

/** What the selected texts have in common. */
export function useTextAttrs() {
  const display = useDisplayStore();
  const locale = useLocaleStore();

  const merged = computed(() =>
    mergeMultiObjAttrs(selectedTexts(), { paths: TextAttrsPaths, defaultValue: DEFAULT_TEXT_ATTRIBUTES }),
  );
  // Takes the bare name and adds the prefix: `fontSize` is looked up as `style.fontSize`.
  const isMixed = (key: string) => merged.value.multiplePaths.includes(`style.${key}`);
  const valueOf = (key: string) => merged.value.attrs[`style.${key}`];
  /** Number fields find out themselves whether the values look the same. */
  const numbersOf = (key: string) =>
    (merged.value.multipleAttrs[`style.${key}`] ?? [valueOf(key)]) as number | number[];

  const family = computed(() => ({
    fontSource: String(valueOf('fontSource')) as FontSource,
    fontFamily: String(valueOf('fontFamily')),
    fontSubfamily: String(valueOf('fontSubfamily')),
  }));
  // The subfamily is left out on purpose of this check: two texts in different styles of one
  // family still share a family.
  const isFamilyMixed = computed(() => isMixed('fontSource') || isMixed('fontFamily'));
  // Waits for the fonts, since a family could otherwise count as missing merely because loading
  // isn't finished. A mixed selection has no single family to look up.
  const isFamilyMissing = computed(
    () => display.fontLoaded && !isFamilyMixed.value && !fontManager().getFamilyItem(family.value),
  );

  return {
    isMixed,
    valueOf,
    numbersOf,
    family,
    isFamilyMixed,
    isFamilyMissing,
    familyValue: computed(() => (isFamilyMixed.value ? '' : toFontFamilyOptValue(family.value))),
    disabled: computed(() => display.disabled),
    isLoading: computed(() => !display.fontLoaded),
    fontFamilyOpts: computed(() =>
      getFontFamilyOptGroups(display.fonts, locale.langKey, key => translate(key) || t('v2_1.fonts')),
    ),
    fontSubfamilyOpts: computed(() =>
      isFamilyMixed.value ? [] : getFontSubfamilyOpts(family.value, display.fonts, locale.langKey),
    ),
  };
}
