/*
 * Computes the general panel: units, language, canvas behaviour, a link to the hotkeys and the
 * quality of curves. Nearly all values come from the settings store and go back to it through the
 * changes map, keyed by entry id. The curve quality is the exception: it lives in a storage ref of
 * its own, which is read and written directly. Two canvas options show a note while they differ
 * from their value at the start.
 */
import { NTooltip } from 'naive-ui';
import { computed, h, type VNode } from 'vue';
import { gtmButtonClick } from '@/platform/analytics/application-events';
import { isMac } from '@/platform/bridge';
import { helpPage } from '@/platform/help-pages';
import { getGraphicsCurvesQualityStorage } from '@/platform/settings';
import { GRAPHICS_CURVES_QUALITY } from '@/protocol/canvas-defaults';
import { UNIT_TYPE } from '@/protocol/units';
import { t } from '@/texts';
import { useSettingsStore } from '../stores/settings-store';
import NotedCheckbox from './noted-checkbox.vue';
import { heading, row, type SettingPanel } from './setting-panel';
import SettingLink from './setting-link.vue';

/**
 * Builds the shortcut hint beside a label: 'K' becomes (⌘ K) on a Mac and (Ctrl+K) elsewhere.
 */
const keys = (letter: string) => (isMac ? `(⌘ ${letter})` : `(Ctrl+${letter})`);
/**
 * Shared by both unit choices so that they look alike; each spreads it and adds its own options.
 */
const tabs = { radioType: 'button', useTabStyle: true };

/** What an option means, for whoever rests on it. */
const explained = ({ node, option }: { node: VNode; option: { description: string } }) =>
  h(NTooltip, { placement: 'left', delay: 300 }, { trigger: () => node, default: () => option.description });

export function useGeneralPanel() {
  const store = useSettingsStore();
  // Fetched once, outside the computed, so that the select and its change handler work on the same
  // object.
  const quality = getGraphicsCurvesQualityStorage();
  // Looked up once per call of the composable. Without a page the hotkeys row is hidden rather
  // than left with a dead link.
  const hotKeys = helpPage('/doc/editor/hotkey');

  // Callers compare the current value with the one in atStart, not with the last one. An option
  // that was on at the start shows the note once switched off, and loses it when switched on
  // again. Undefined means no note.
  const restartNote = (isWaiting: boolean) => (isWaiting ? t('setting.accurate_hit_area_tips') : undefined);

  // Every id that can be edited needs a key of the same name in changes; the hotkeys row has none
  // because it only links.
  return computed((): SettingPanel => ({
    label: t('setting.common'),
    formData: [
      row({
        id: 'unit',
        type: 'radioGroup',
        label: t('setting.unit'),
        value: store.unit?.current,
        labelProps: { 'data-hint': keys('K') },
        attrs: {
          ...tabs,
          options: [
            { value: UNIT_TYPE.MM, label: t('setting.unit_mm') },
            { value: UNIT_TYPE.IN, label: t('setting.unit_in') },
          ],
        },
      }),
      row({
        id: 'press_unit',
        type: 'radioGroup',
        label: t('v2_7.pressure_unit'),
        value: store.pressUnit,
        attrs: { ...tabs, options: ['psi', 'kPa', 'bar'].map(value => ({ value, label: value })) },
      }),
      row({
        id: 'language',
        type: 'select',
        label: t('setting.language'),
        value: store.langVal,
        attrs: { options: store.langOptions },
      }),
      heading('canvas', t('setting.canvas')),
      {
        id: 'snapping',
        type: 'checkbox',
        label: t('setting.auto_snapping'),
        value: store.enableSnapping,
        attrs: { extraLabel: keys('R') },
      },
      {
        id: 'accurateHitAreaValue',
        type: 'customComponent',
        customComponent: NotedCheckbox,
        label: t('setting.accurate_hit_area'),
        value: store.hitArea,
        attrs: { note: restartNote(store.hitArea !== store.atStart.hitArea) },
      },
      {
        id: 'showFill',
        type: 'customComponent',
        customComponent: NotedCheckbox,
        label: t('setting.display_vector_fill'),
        value: store.enableShowFill,
        attrs: { note: restartNote(store.enableShowFill !== store.atStart.showFill) },
      },
      row({
        id: 'hotkeys',
        type: 'customComponent',
        customComponent: SettingLink,
        hidden: !hotKeys,
        label: t('setting.hotkeys'),
        attrs: { href: hotKeys, text: t('setting.hotkeys_link_text') },
      }),
      row({
        id: 'graphicsCurvesQuality',
        type: 'select',
        value: quality.value,
        label: t('setting.graphics_curves_quality.title'),
        tips: t('setting.graphics_curves_quality.take_effect_tips'),
        attrs: {
          renderOption: explained,
          options: [
            {
              value: GRAPHICS_CURVES_QUALITY.BEST,
              label: t('setting.graphics_curves_quality.option_best'),
              description: t('setting.graphics_curves_quality.option_best_desc'),
            },
            {
              value: GRAPHICS_CURVES_QUALITY.HIGH,
              label: t('setting.graphics_curves_quality.option_high'),
              description: t('setting.graphics_curves_quality.option_high_desc'),
            },
            {
              value: GRAPHICS_CURVES_QUALITY.MEDIUM,
              label: t('setting.graphics_curves_quality.option_medium'),
              description: t('setting.graphics_curves_quality.option_medium_desc'),
            },
          ],
        },
      }),
    ],
    changes: {
      // Wraps the store's action to report the choice as well: picking inches, with the value
      // 'in', sends unit_in. The store is updated first.
      unit(unit: string) {
        store.SettingUpdateUnit(unit);
        gtmButtonClick({ name: `unit_${unit}` });
      },
      press_unit: store.SettingUpdatePressUnit,
      language: store.SettingUpdateLang,
      snapping: store.SettingSnapping,
      accurateHitAreaValue: store.SettingHitArea,
      showFill: store.SettingEnableShowFill,
      // Bypasses the settings store: assigning to the ref is the whole update.
      graphicsCurvesQuality: (value: GRAPHICS_CURVES_QUALITY) => (quality.value = value),
    },
  }));
}
