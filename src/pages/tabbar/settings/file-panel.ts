/*
 * Computes the file panel: fitting of imported images, DXF parsing, log level, consent to usage
 * data and the way to the user's schemes. Values are read from the settings store, and edits
 * return to it through the changes map, keyed by entry id. The buttons have no place in that map,
 * since they carry their own click handlers.
 */
import { computed } from 'vue';
import { logger } from '@/platform/logger';
import { DXF_PARSER_VERSION } from '@/protocol/settings';
import { t } from '@/texts';
import { useParamSchemeStore } from '../schemes/param-scheme-store';
import { useSettingsStore } from '../stores/settings-store';
import { heading, row, rowOf, type SettingPanel } from './setting-panel';

/**
 * The upper bound of the DXF precision field, whose lower bound is 0. It is passed together with
 * the scale of the current unit.
 */
const LONGEST_TOLERANCE = 2;

export function useFilePanel() {
  const store = useSettingsStore();
  const schemes = useParamSchemeStore();
  // Import and export both open the same scheme dialog, where the user goes on; neither button
  // moves any data itself.
  const manageSchemes = () => schemes.setParamSchemeModalVisible(true);

  // The options for fitting images are the strings 'null', 'true' and 'false', not the values
  // themselves, so fitResize must hold one of these strings for a choice to show. The DXF checkbox
  // is on only while the stored parser equals the NEW version.
  return computed((): SettingPanel => {
    // Inches need more decimals: 0.01 mm is about 0.0004 in, which two decimals would show as
    // 0.00. While no unit is known this is false, so the field gets two decimals, in step with its
    // label, which then falls back to mm.
    const isInch = store.unit?.current === 'in';
    return {
      label: t('setting.file'),
      formData: [
        heading('import', t('setting.import')),
        row({
          id: 'imageFitCanvas',
          type: 'select',
          label: t('setting.image_fit_canvas'),
          value: store.fitResize,
          attrs: {
            options: [
              { value: 'null', label: t('setting.image_fit_canvas_ask_anytime') },
              { value: 'true', label: t('setting.image_fit_canvas_auto_yes') },
              { value: 'false', label: t('setting.image_fit_canvas_auto_no') },
            ],
          },
        }),
        heading('file_parsing', t('setting.file_parsing')),
        {
          id: 'optimizedDxfParse',
          type: 'checkbox',
          label: t('setting.precise_dxf_file_parsing'),
          value: store.dxfParser === DXF_PARSER_VERSION.NEW,
        },
        row({
          id: 'dxfParsePrecision',
          type: 'number',
          value: store.dxfParsePrecision,
          label: `${t('setting.dxf_parse_precision')} (${store.unit?.current ?? 'mm'})`,
          attrs: {
            min: 0,
            max: LONGEST_TOLERANCE,
            scale: store.unit?.scale,
            step: store.dxfStep,
            showButton: true,
            fractionDigits: isInch ? 4 : 2,
          },
        }),
        heading('others', t('setting.others')),
        rowOf('log', t('setting.log_level'), [
          {
            id: 'log',
            type: 'select',
            value: store.logLevel,
            attrs: {
              'aria-label': t('setting.log_level'),
              options: [
                { value: 'error', label: t('setting.log_error') },
                { value: 'warn', label: t('setting.log_warn') },
                { value: 'info', label: t('setting.log_info') },
                { value: 'debug', label: t('setting.log_debug') },
              ],
            },
          },
          {
            id: 'log_button',
            type: 'button',
            label: t('setting.open'),
            attrs: { onClick: () => logger.openLog() },
          },
        ]),
        heading('usageData', t('v2_1.data_use_agreement')),
        {
          id: 'allowUsageData',
          type: 'checkbox',
          label: t('v2_1.data_used_algorithm'),
          value: store.allowUsageData,
        },
        rowOf('backupGroup', t('device.user_defined.custom_settings'), [
          {
            id: 'import_schemes',
            type: 'button',
            label: t('device.user_defined.import'),
            attrs: { onClick: manageSchemes },
          },
          {
            id: 'export_schemes',
            type: 'button',
            label: t('device.user_defined.export'),
            attrs: { onClick: manageSchemes },
          },
        ]),
      ],
      changes: {
        imageFitCanvas: store.SettingUpdateFit,
        optimizedDxfParse: store.SettingUpdateDxf,
        dxfParsePrecision: store.SettingUpdateDxfPrecision,
        log: store.SettingUpdateLogLevel,
        allowUsageData: store.SettingAllowUsageData,
      },
    };
  });
}
