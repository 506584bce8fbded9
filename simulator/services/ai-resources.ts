/*
 * Registers the routes from which the AI panels read their set-up, and draws the sample pictures
 * that this set-up refers to. The two configurations are built when asked for and name their
 * samples by absolute addresses; a request for such an address makes the picture, or takes it from
 * a cache that lives as long as the object. The samples come from the same styles and drawing code
 * that the tasks use.
 */
import { drawLandscape, drawWords, STYLES } from './ai-pictures';
import { FILTER_TEXTS, FORBIDDEN_WORDS, PANEL_TEXTS, PROMPTS } from './ai-texts';
import { Reply, type ServiceSimulator } from './server';

/** Credits for one picture. */
export const COST = 6;

/**
 * The key serves as the displayed name too, and the icon is derived from it: "3:4" gives
 * "icon-3:4".
 */
const ratios = (...keys: string[]) => ({ show: 1, list: keys.map(key => ({ key, name: key, icon: `icon-${key}` })) });
/**
 * Turns an object into the list form of the interface: `{ a: 1 }` becomes one item with code "a"
 * and `extra.config` 1.
 */
const items = (config: Record<string, unknown>) =>
  Object.entries(config).map(([code, value]) => ({ code, extra: { config: value } }));

/** What the AI panels are set up with: styles, prices, texts, samples. */
export class AiResources {
  /**
   * Holds promises, not finished pictures, so that a request can join a drawing that is still
   * being made.
   */
  readonly #samples = new Map<string, Promise<Uint8Array>>();

  constructor(private readonly simulator: ServiceSimulator) {
    const json = (data: unknown) => () => new Reply(JSON.stringify(data), 'application/json');
    // Maps each language to itself, taking the languages from the keys of the texts, so a new
    // language needs no second entry.
    const languages = (texts: object) => Object.fromEntries(Object.keys(texts).map(key => [key, key]));
    const files = '/resource/vivra/static';
    simulator
      .offer(address => ({ aiResources: address }))
      .on('GET', '/efficacy/v1/data/type/imagora_front_config/items', () => this.panelConfig())
      .on('GET', '/efficacy/v1/data/type/imagora_front_config_filter/items', () => this.filterConfig())
      .on('GET', `${files}/mindloom/config/lang.json`, json(PANEL_TEXTS))
      .on('GET', `${files}/mindloom/config/lang_map.json`, json(languages(PANEL_TEXTS)))
      .on('GET', `${files}/mindloom/config/prompts.json`, json(PROMPTS))
      .on('GET', `${files}/mindloom/forbiddenwords.json`, json(FORBIDDEN_WORDS))
      .on('GET', `${files}/aifilter/config/lang.json`, json(FILTER_TEXTS))
      .on('GET', `${files}/aifilter/config/lang_map.json`, json(languages(FILTER_TEXTS)))
      .on('GET', '/ai/samples/:name', async (_, { name }) => {
        const sample = this.#samples.get(name) ?? makeSample(name);
        // Stored before the `await`; otherwise requests arriving together would each draw the same
        // sample.
        this.#samples.set(name, sample);
        // Lets pages of other origins read the picture too.
        return new Reply(await sample, 'image/png', 200, { 'access-control-allow-origin': '*' });
      });
  }

  /**
   * The name must be one that `makeSample` turns into the wanted picture, as it is all that the
   * route receives.
   */
  private sample(name: string): string {
    return `${this.simulator.address}/ai/samples/${name}`;
  }

  private panelConfig() {
    // The sample follows `name`, not `key`: "2D graphics" shows the sample "graphics". `more` is
    // spread last and can therefore replace the fields before it.
    const style = (key: string, name: string, type: string, scene: string, more = {}) => ({
      key,
      name,
      type,
      scene,
      img: this.sample(name),
      ...more,
    });
    // Shared by the two vector styles; "stencil" adds a field to a copy.
    const vector = { isVector: 1, promptKey: 'vector', generateTime: 10 };
    const portrait = { uploadTitle: 'portrait', uploadTips: 'portrait', cropperRatios: ['1:1', '3:4', '4:3'] };
    const kind = (key: string) => ({ key, name: key, img: this.sample(key) });
    // The price given here is `COST`, the same constant by which `AiTasks` charges, so the shown
    // and the taken credits agree.
    return items({
      urlConfig: { creditsRules: `${this.simulator.address}/credits/purchase` },
      propmtConfigMap: {
        def: { maxlength: 300, title: 'def', placeholder: 'def' },
        FaceSketch: { maxlength: 100, title: 'extra', placeholder: 'extra' },
        Relief: { title: 'extra', placeholder: 'extra' },
      },
      imageRatioConfigMap: {
        def: ratios('1:1', '3:4', '4:3', '16:9'),
        FaceSketch: {},
        Relief: {},
        GroupPortraitToSketch: {},
      },
      imageCountConfigtMap: { def: { def: 1, list: '1,2,4' }, Relief: { def: 1, list: '1' } },
      imageCreditsConfigMap: { def: { normal: COST } },
      logoStyleConfigMap: { def: [kind('round'), kind('plain')] },
      styleList: [
        style('rosette', 'rosette', 'picture', 'Sorvane', { generateTime: 10 }),
        style('blossom', 'blossom', 'picture', 'Sorvane', { label: 'new', generateTime: 10 }),
        style('2D graphics', 'graphics', 'vector', 'VectorArt', vector),
        style('stencil', 'stencil', 'vector', 'VectorArt', { ...vector, svgNoBackground: 1 }),
        style('lettering', 'lettering', 'words', 'CreativeText', { isShowLayoutSelect: 1 }),
        style('badge', 'badge', 'words', 'ImageTextMix', { logoTextLength: 20, logoPromptKey: 'name' }),
      ],
      imageToImageList: [
        { key: 'FaceSketch', img: this.sample('lines'), ...portrait },
        { key: 'Relief', img: this.sample('relief') },
        { key: 'GroupPortraitToSketch', img: this.sample('charcoal'), ...portrait },
      ],
      reliefTypeList: [
        { key: false, name: 'raised', img: this.sample('relief') },
        { key: true, name: 'sunk', img: this.sample('relief') },
      ],
      groupPhotoStyleList: [kind('lines'), kind('charcoal')],
    });
  }

  private filterConfig() {
    // Lists the keys of `STYLES`, in which `AiTasks` also looks up a requested filter, so a style
    // added there appears here by itself.
    const styles = Object.keys(STYLES).map(style => ({ style, img: this.sample(style), i18nKey: style }));
    return items({ aiFilterList: styles });
  }
}

async function makeSample(name: string): Promise<Uint8Array> {
  // "relief" is no key of `STYLES` and borrows the charcoal look.
  const restyle = STYLES[name === 'relief' ? 'charcoal' : name];
  if (restyle) return restyle(await drawLandscape());
  // Derives the seed from the characters, so a name keeps its picture across restarts. "ab" gives
  // (7 * 31 + 97) * 31 + 98 = 9832.
  const seed = [...name].reduce((sum, character) => sum * 31 + character.charCodeAt(0), 7);
  // These names belong to the vector and logo choices, which show black shapes.
  const isBlack = ['graphics', 'stencil', 'plain', 'round'].includes(name);
  // Other names, including unknown ones, get a rosette. Without words it has the full height.
  return drawWords({ words: '', seed, width: 240, height: 240, isBlack });
}
