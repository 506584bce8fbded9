import { english } from './texts/english';
import { simplifiedChinese } from './texts/simplified-chinese';
import type { AgreementText, AgreementTexts } from './texts/types';

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
const element = (name: string, text: string) => `<${name}>${escape(text)}</${name}>`;

const article = ({ title, sections }: AgreementText, index: number) => {
  const parts = sections.map(({ heading, paragraphs = [], points = [] }) =>
    [
      heading ? element('h3', heading) : '',
      ...paragraphs.map(paragraph => element('p', paragraph)),
      points.length > 0 ? `<ul>${points.map(point => element('li', point)).join('')}</ul>` : '',
    ].join(''),
  );
  return `<article tabindex="0"${index ? ' hidden' : ''}>${element('h2', title)}${parts.join('')}</article>`;
};

const windowOf = ({ language, labels, safety, privacy, service }: AgreementTexts) => {
  /** The safety terms have an entry of their own, which shows the first of them. */
  const entries = [
    { label: labels.safety, shows: 0, className: '' },
    ...safety.map(({ title }, index) => ({ label: title, shows: index, className: 'sub' })),
    { label: privacy.title, shows: safety.length, className: '' },
    { label: service.title, shows: safety.length + 1, className: '' },
  ];
  const buttons = entries.map(
    ({ label, shows, className }) =>
      `<button type="button" class="${className}" data-shows="${shows}" aria-current="${shows === 0}">${escape(label)}</button>`,
  );
  return `<main class="window" lang="${language}">
      <header><img src="/icon.svg" alt="" width="24" height="24" />${element('h1', labels.header)}</header>
      <nav>${buttons.join('')}</nav>
      ${[...safety, privacy, service].map(article).join('')}
      <footer>
        <label><input type="checkbox" />${element('span', labels.agree)}</label>
        <button id="cancel" type="button">${escape(labels.cancel)}</button>
        <button id="confirm" type="button" disabled>${escape(labels.confirm)}</button>
      </footer>
    </main>`;
};

/** The whole text in each language, put into the page when it is built: nobody waits for a script to read it. */
export const agreementMarkup = (): string => [english, simplifiedChinese].map(windowOf).join('\n    ');
