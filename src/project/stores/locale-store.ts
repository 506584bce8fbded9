import { defineStore } from 'pinia';
import { ref } from 'vue';
import { appDataPath, fs } from '@/platform/bridge';
import { basename } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { setClientLang } from '@/platform/services/environment';
import { localization } from '@/texts';
import { VERSION } from '../document/build';

/** The language of the interface. */
export const useLocaleStore = defineStore('localeStore', () => {
  const langKey = ref(localization.local);
  const langOptions = ref(localization.supportLangs.map(({ lang, label }) => ({ value: lang, label })));

  return {
    langKey,
    langOptions,
    async updateLangKey(lang: string): Promise<void> {
      setClientLang(lang);
      if (lang === langKey.value) return;
      // At once: the user may go back to the last language while this one is loading.
      langKey.value = lang;
      await localization.updateLocal(lang);
    },
    async updateLanguageFile(): Promise<void> {
      try {
        if (await localization.checkUpdate(VERSION)) logger.info('=> language pack', await localization.download());
      } catch (error) {
        logger.error('=> language pack', error);
      }
    },
    /** Puts a dropped pack where the updater finds it. */
    async updateLanguageFileByDrag(path: string): Promise<boolean> {
      try {
        const folder = `${appDataPath}/l10n/temp`;
        await fs.ensureDir(folder);
        await fs.copyFile(path, `${folder}/${basename(path)}`);
        return true;
      } catch (error) {
        logger.error('=> language pack', error);
        return false;
      }
    },
  };
});
