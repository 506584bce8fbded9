import { createI18n, type I18n } from 'vue-i18n';
import { fileHelper } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { ResourceUpdater } from '@/platform/resource-updater';
import { convertVersionToNumber } from '@/protocol/versions';
import { MockDataKeys } from '@/platform/versions';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import {
  ALIASES,
  DEFAULT_LANGUAGE,
  EXTENSION_KEYS,
  findLanguage,
  LANGUAGES,
  languageTag,
  lookUp,
} from '@/protocol/languages';
import { loadCatalogue } from './catalogues';
import { packFolder, readPackFile } from './language-pack';
import { fillText, findText, mergeTexts, toTextTree, type TextTree } from './text-tree';

export interface SupportedLanguage {
  lang: string;
  /** As the language menu shows it. */
  label: string;
  /** The language's file in the installed pack. */
  fileName?: string;
  platForm: string[];
}

interface PackRecord {
  supportLangs?: SupportedLanguage[];
  localAlias?: Record<string, string>;
  version?: string;
}

type Instance = I18n<Record<string, TextTree>, Record<string, never>, Record<string, never>, string, false>;
export type TextValues = Record<string, unknown>;

const PLATFORM = 'pc';
const LANG_KEY = SETTING_CACHE_KEYS.SettingLangKey;
const isPlainName = (name: unknown): name is string => typeof name === 'string' && /^[\w-][\w.-]*$/.test(name);

/** The texts of the page: which language, from which layers, and how they change while it runs. */
export class Localization {
  version: string | undefined = '1.0.0';
  i18n: Instance | undefined;
  options = { mergeExtRes: false };
  readonly langFolderName = 'langs';

  private aliases: Record<string, string> = { ...ALIASES };
  private languages: SupportedLanguage[] = [];
  private readonly loaded: Record<string, TextTree> = {};
  private extMessages: Record<string, unknown> = {};
  private wanted = '';
  private readonly updater = new ResourceUpdater('kvx-l10n', () => `${this.langLocalPath}/temp`, '.l10n');

  get langLocalPath(): string {
    return packFolder();
  }

  get supportLangs(): SupportedLanguage[] {
    return this.languages.filter(({ platForm }) => platForm?.includes(PLATFORM));
  }

  set supportLangs(list: SupportedLanguage[]) {
    this.languages = list;
    if (list.length > 0 && !this.isSupportLangIncludesProp(this.local))
      localStorage.setItem(LANG_KEY, DEFAULT_LANGUAGE);
  }

  /** The language of the page: the user's choice or the system's. */
  get local(): string {
    const code = localStorage.getItem(LANG_KEY) || navigator.language;
    return this.findLanguage(code);
  }

  isSupportLangIncludesProp(lang: string): boolean {
    return this.supportLangs.some(entry => entry.lang === lang);
  }

  getLocal(code: string): string {
    return this.findLanguage(code);
  }

  getDefaultLocal(): string {
    return DEFAULT_LANGUAGE;
  }

  /** A JSON file of the installed language pack; empty when it can't be read. */
  async loadLocaleMessages(relativePath: string): Promise<Record<string, any>> {
    return (await readPackFile(relativePath)) ?? {};
  }

  setHtmlLang(lang = ''): void {
    document.documentElement.setAttribute('lang', languageTag(lang));
    if (this.i18n) this.i18n.global.locale.value = lang;
  }

  /** The texts of a language: the project's own, the base catalogue, then its pack or the built-in main catalogue. */
  async getLocalMessages(lang: string): Promise<TextTree> {
    const fileName = this.supportLangs.find(entry => entry.lang === lang)?.fileName;
    const pack = isPlainName(fileName) ? await readPackFile(`${this.langFolderName}/${fileName}`) : undefined;
    const [own, base, main] = await Promise.all([
      loadCatalogue('own', lang),
      loadCatalogue('base', lang),
      // The built-in English texts stay beneath everything: an older pack may lack keys of this version.
      pack && lang !== DEFAULT_LANGUAGE ? undefined : loadCatalogue('main', lang),
    ]);
    return mergeTexts(own, base, main, pack && toTextTree(pack));
  }

  async getMessagesByLocal(lang: string): Promise<TextTree> {
    return (this.loaded[lang] ??= await this.getLocalMessages(lang));
  }

  /** Run once, before the page is mounted. */
  async setup(options: Partial<Localization['options']> = {}): Promise<Instance> {
    Object.assign(this.options, options);
    await this.initialize();
    this.i18n = createI18n({
      legacy: false,
      locale: this.local,
      fallbackLocale: DEFAULT_LANGUAGE,
      messages: this.loaded,
      globalInjection: true,
      missingWarn: false,
      fallbackWarn: false,
      warnHtmlMessage: false,
      messageResolver: findText as never,
      messageCompiler: (message: unknown) => (context: { values: TextValues }) =>
        fillText(String(message), context.values),
    } as never) as unknown as Instance;
    return this.i18n;
  }

  /** Shows the page in another language; storing the choice is the caller's. */
  async updateLocal(lang: string): Promise<string> {
    const language = this.findLanguage(lang);
    const extensionKey = lookUp(EXTENSION_KEYS, language) ?? language;
    this.wanted = language;
    const texts = await this.getLocalMessages(language);
    const extension = toTextTree(this.extMessages[extensionKey]);
    this.i18n?.global.setLocaleMessage(language, mergeTexts(this.loaded[language], texts, extension));
    // Another language may have been chosen while this one was loading.
    if (this.wanted === language) this.setHtmlLang(language);
    return language;
  }

  /** Lays a device extension's texts, by short language code, over those of the page. */
  updateExtLocalFile(texts: Record<string, unknown> = {}): void {
    for (const code of Object.keys(texts)) {
      const language = this.findLanguage(code);
      const current = this.i18n?.global.getLocaleMessage(language) as TextTree | undefined;
      this.i18n?.global.setLocaleMessage(language, mergeTexts(current, toTextTree(texts[code])));
    }
    this.extMessages = texts;
  }

  /** True when a newer language pack is offered for this version of the application. */
  async checkUpdate(appVersion: string): Promise<boolean> {
    const result = await this.updater.check(this.version ?? '1.0.0', {
      appVer: appVersion,
      mockKey: MockDataKeys.l10nVer,
      extraFilter: [
        { key: `${PLATFORM}Version`, op: '<=', values: convertVersionToNumber(appVersion) },
        { key: 'platform', op: 'include', values: [PLATFORM] },
      ],
    });
    return result?.shouldUpdate ?? false;
  }

  /** Fetches the offered pack; it is installed at the next start. */
  async download(): Promise<string | undefined> {
    const file = await this.updater.download();
    if (file) logger.info('Language pack downloaded successfully.', file);
    return file;
  }

  /** Fetches the offered pack and shows its texts at once. */
  async update(): Promise<void> {
    const file = await this.updater.download();
    if (file) await this.updateLocalFile(file);
  }

  async updateLocalFile(archive: string): Promise<void> {
    const folder = await this.updater.unZip(archive);
    await fileHelper.copy(folder, this.langLocalPath);
    await this.initialize();
    await this.updateLocal(this.local);
    logger.info('升级成功');
  }

  private async initialize(): Promise<void> {
    const record = (await this.loadLocaleMessages('package.json')) as PackRecord;
    const languages = Array.isArray(record.supportLangs) ? record.supportLangs : [];
    this.supportLangs = languages.filter(entry => isPlainName(entry?.lang) && Array.isArray(entry.platForm));
    for (const [code, language] of Object.entries(record.localAlias ?? {}))
      if (isPlainName(code) && isPlainName(language)) this.aliases[code] = language;
    this.version = record.version;
    const current = this.local;
    this.loaded[DEFAULT_LANGUAGE] = await this.getLocalMessages(DEFAULT_LANGUAGE);
    if (current === DEFAULT_LANGUAGE) return;
    this.loaded[current] = await this.getLocalMessages(current);
    this.setHtmlLang(current);
  }

  /** Of a code that nothing serves, the code itself: texts then show in English, numbers and dates as it asks. */
  private findLanguage(code: string): string {
    const isKnown = (lang: string) => Object.hasOwn(LANGUAGES, lang) || this.isSupportLangIncludesProp(lang);
    return findLanguage(code, isKnown, this.aliases) || code || DEFAULT_LANGUAGE;
  }
}

export const localization = new Localization();
Object.assign(globalThis, { localization });
