import { computed } from 'vue';
import { getServiceSettings } from '@/platform/services/service-settings';
import { t } from '@/texts';
import type { KvxFormEntry } from '@/ui';
import { useSettingsStore } from '../stores/settings-store';
import { updateSide } from '../stores/update-side';
import { useModelEntries } from './model-entries';
import { heading, line, type SettingPanel } from './setting-panel';
import SettingLink from './setting-link.vue';
import { useSoftwareEntries } from './software-entries';

/**
 * An entry without an address stays in the list but is hidden, so callers need no condition of
 * their own.
 */
const link = (id: string, text: string, href: string | undefined): KvxFormEntry => ({
  id,
  type: 'customComponent',
  customComponent: SettingLink,
  hidden: !href,
  attrs: { text, href },
});

export function useAboutPanel() {
  const store = useSettingsStore();
  const softwareEntries = useSoftwareEntries();
  const modelEntries = useModelEntries();
  // Without site settings both addresses are undefined, which hides the two links below.
  const { site = {} } = getServiceSettings();

  // The heading for the models tests the same flag as modelEntries, which returns an empty list
  // without it, so heading and entries come and go together.
  return computed((): SettingPanel => {
    const year = new Date().getFullYear();
    return {
      label: t('setting.about_kvx'),
      formData: [
        heading('softwareVersionGroup', t('setting.software_update')),
        ...softwareEntries(),
        {
          id: 'autoDlPackage',
          type: 'checkbox',
          value: store.autoDlPackage,
          label: t('v2_4.automatically_download_installation'),
        },
        {
          id: 'autoUpdateDeviceExt',
          type: 'checkbox',
          value: store.autoUpdateDeviceExt,
          label: t('setting.auto_update_device_ext'),
        },
        ...(updateSide.models?.show ? [heading('about_models', t('v2_1.about_batch_fill'))] : []),
        ...modelEntries(),
        heading('about_software', t('setting.about_software')),
        line('about_name', t('common.app.name')),
        link('privacy_policy', t('setting.privacy_policy'), site.privacyPolicy),
        link('user_agreement', t('setting.user_agreement'), site.userAgreement),
        line('copyright', t('setting.copyright', { previousYear: year - 1, year }), { className: 'is-faint' }),
      ],
      changes: { autoDlPackage: store.SettingAutoDlUpdatePkg, autoUpdateDeviceExt: store.SettingUpdateDevice },
    };
  });
}
