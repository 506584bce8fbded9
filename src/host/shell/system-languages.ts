/**
 * The languages that the user's system speaks, the preferred one first. On Linux many a browser brings English alone and
 * then tells all pages that nothing else is wanted; other systems tell it themselves.
 */
export function systemLanguages(platform = process.platform, environment = process.env): string[] {
  if (platform !== 'linux') return [];
  const { LC_ALL, LC_MESSAGES, LANG, LANGUAGE = '' } = environment;
  const locale = LC_ALL || LC_MESSAGES || LANG || '';
  // Without a locale the list of languages counts for nothing.
  const codes = /^(C|POSIX)?(\.|$)/.test(locale) ? [] : [...LANGUAGE.split(':'), locale];
  const tags = codes
    .map(code => code.replace(/[.@].*/, '').replace('_', '-'))
    .filter(tag => /^[a-z]{2,3}(-\w+)*$/i.test(tag));
  return [...new Set(tags.flatMap(tag => [tag, tag.split('-')[0]]))];
}
