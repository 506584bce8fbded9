/*
 * Computes the developer panel: firmware update, a key field that can be hidden, cache clearing
 * and one row per driver. Driver states and the test channel are handed in by the caller, while
 * the stores are fetched here. The firmware and cache buttons only set a visibility flag in a
 * store; the work itself is not started from here.
 */
import { computed } from 'vue';
import { helpPage } from '@/platform/help-pages';
import { t } from '@/texts';
import { DriverInstallLink, DriverType } from '@/devices/usb-driver';
import { useModalStore } from '../stores/modal-store';
import { useSettingsStore } from '../stores/settings-store';
import { heading, row, rowOf, type SettingPanel } from './setting-panel';
import type { useDriverStates } from './use-driver-states';
import type { useTestChannel } from './use-test-channel';

/**
 * Both types are derived from the composables that produce the values, so a change there shows up
 * here as a type error.
 */
interface Parts {
  drivers: ReturnType<typeof useDriverStates>['states'];
  testChannel: ReturnType<typeof useTestChannel>;
}

export function useDeveloperPanel({ drivers, testChannel }: Parts) {
  const store = useSettingsStore();
  const modals = useModalStore();

  // Runs inside the computed below, so reactive driver state read here is tracked and the row
  // follows it. Reading the state outside would freeze the row at its first value.
  const driverRow = (kind: DriverType, tips: string) => {
    const { isInstalled, isChecking } = drivers[kind];
    const page = helpPage(DriverInstallLink[kind]);
    const label = t(isInstalled ? 'common.msg.driver_installed' : 'common.msg.to_installed');
    // The button works only for a driver that is not installed and has a help page. All rows share
    // the same two labels, so the accessible name adds the kind to tell them apart.
    const attrs = {
      loading: isChecking,
      disabled: isInstalled || !page,
      'aria-label': `${label}: ${kind}`,
      // Installing is left to the user: the click just opens the help page, and void drops the
      // window it returns.
      onClick: () => void window.open(page),
    };
    return rowOf(`driverGroup${kind}`, kind, [{ id: `driver${kind}`, type: 'button', label, attrs }], { tips });
  };

  return computed((): SettingPanel => ({
    label: t('setting.dev_mode'),
    formData: [
      rowOf('upgrade', t('setting.firmware_update'), [
        {
          id: 'starUpdate',
          type: 'button',
          label: t('setting.start'),
          attrs: { onClick: () => void (store.forceUpdateFirmwareVisible = true) },
        },
      ]),
      row({
        id: 'uatPwd',
        type: 'input',
        label: t('setting.uatPwd'),
        value: testChannel.key.value,
        hidden: !store.showUatPwd,
        attrs: { inputProps: { 'aria-label': t('setting.uatPwd'), autocomplete: 'off' } },
      }),
      rowOf(
        'clear_cache',
        t('v2_4.clear_plugin_cache'),
        [
          {
            id: 'clear_cache_button',
            type: 'button',
            label: t('v2_4.clear_cache'),
            attrs: { onClick: () => void (modals.showClearExtCacheModal = true) },
          },
        ],
        { tips: t('v2_4.unable_connect_devices') },
      ),
      heading('drivers', t('common.msg.driver_install')),
      driverRow(DriverType.CH340, t('common.msg.ch340_use_tips')),
      driverRow(DriverType.GD32, t('common.msg.gd32_use_tips')),
      driverRow(DriverType.RNDIS, t('v2_7.calder_marlo_marlo')),
    ],
    changes: { uatPwd: testChannel.type },
  }));
}
