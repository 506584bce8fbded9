import de from './lang/de.json';
import en from './lang/en.json';
import es from './lang/es.json';
import fr from './lang/fr.json';
import it from './lang/it.json';
import ja from './lang/ja.json';
import ko from './lang/ko.json';
import pt from './lang/pt.json';
import ru from './lang/ru.json';
import Slovenian from './lang/Slovenian.json';
import uk from './lang/uk.json';
import zhHant from './lang/zh-hant.json';
import zh from './lang/zh.json';

const languages = { en, zh, 'zh-hant': zhHant, de, es, fr, it, ja, ko, pt, ru, Slovenian, uk };

/** What these packages say that the application doesn't; what a language lacks shows in English. */
export default Object.fromEntries(Object.entries(languages).map(([language, ext]) => [language, { ext }]));
