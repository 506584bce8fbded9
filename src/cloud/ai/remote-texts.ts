/*
 * Loads JSON files of the AI service and looks up texts in them. `initLang` fetches the languages
 * and the map of language codes, `initCurrentLang` picks the current table from them, and `gl`
 * reads that table with English behind it. The tables sit in shallow refs that are replaced whole,
 * so what renders with `gl` follows a change of language.
 */
import { shallowRef } from 'vue';
import { sendHttp } from '@/platform/services/http';
import { getServiceSettings } from '@/platform/services/service-settings';

type Texts = Record<string, string>;

export const defaultLangKey = 'en-US';
const TIMEOUT = 20_000;

/** The address of a file that belongs to the AI service's panels. */
export const resourceUrl = (path: string): string =>
  `${getServiceSettings().aiResources ?? ''}/resource/vivra/static/${path}`;

export async function loadResource<Data>(path: string): Promise<Data> {
  const { data } = await sendHttp<Data>({ url: resourceUrl(path), timeout: TIMEOUT });
  // Refuses an answer that came as plain text, such as an error page.
  if (typeof data !== 'object' || data === null) throw new Error(`${path} can't be read.`);
  return data;
}

/** Texts that the AI service brings itself, since they belong to styles that change. */
export class RemoteTexts {
  readonly #languages = shallowRef<Record<string, Texts>>({});
  readonly #current = shallowRef<Texts>({});
  #map: Record<string, string> = {};
  #language = defaultLangKey;

  constructor(readonly folder: string) {}

  async initLang(language: string): Promise<void> {
    // Nothing is assigned until both files are there, so a failure leaves the previous texts in
    // use.
    [this.#languages.value, this.#map] = await Promise.all([
      loadResource<Record<string, Texts>>(`${this.folder}/lang.json`),
      loadResource<Record<string, string>>(`${this.folder}/lang_map.json`),
    ]);
    this.initCurrentLang(language);
  }

  initCurrentLang(language: string): void {
    this.#language = language;
    const all = this.#languages.value;
    // With the map { 'fr-FR': 'fr' }, 'fr-FR' takes the table 'fr'; an unmapped code is tried as
    // it is.
    this.#current.value = all[this.#map[language] ?? language] ?? all[defaultLangKey] ?? {};
  }

  async updateLangMap(): Promise<void> {
    this.#map = await loadResource(`${this.folder}/lang_map.json`);
    // The map isn't reactive, so the table has to be picked again.
    this.initCurrentLang(this.#language);
  }

  /** Empty where neither the language nor English has the text. */
  readonly gl = (key: string): string => this.#current.value[key] ?? this.#languages.value[defaultLangKey]?.[key] ?? '';
}

export const panelTexts = new RemoteTexts('mindloom/config');
export const filterTexts = new RemoteTexts('aifilter/config');
/**
 * Can be taken off the object because `gl` is an arrow function bound to its instance.
 */
export const { gl } = panelTexts;
