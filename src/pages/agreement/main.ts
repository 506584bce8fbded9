import { getBridge } from '@/platform/get-bridge';
import { SHELL_CHANNELS } from '@/protocol/channels';
import './agreement.css';
import { english } from './texts/english';
import { simplifiedChinese } from './texts/simplified-chinese';
import type { AgreementText } from './texts/types';

const texts = navigator.language === 'zh-CN' ? simplifiedChinese : english;

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!;
const tellHost = (channel: string, checked?: boolean) =>
  void getBridge()?.postMessageToMain(`MAIN_PROCESS:${channel}`, checked);

const article = find('article');
const navigation = find('nav');
const checkBox = find<HTMLInputElement>('input');
const confirm = find<HTMLButtonElement>('#confirm');
const cancel = find<HTMLButtonElement>('#cancel');

const element = (name: string, text: string) => Object.assign(document.createElement(name), { textContent: text });

const showText = ({ title, sections }: AgreementText) => {
  const parts = sections.flatMap(({ heading, paragraphs = [], points = [] }) => {
    const list = document.createElement('ul');
    list.append(...points.map(point => element('li', point)));
    return [
      ...(heading ? [element('h3', heading)] : []),
      ...paragraphs.map(paragraph => element('p', paragraph)),
      ...(points.length > 0 ? [list] : []),
    ];
  });
  article.replaceChildren(element('h2', title), ...parts);
  article.scrollTop = 0;
};

const addEntry = (label: string, text: AgreementText, mark: () => void, className = '') => {
  const button = element('button', label) as HTMLButtonElement;
  button.type = 'button';
  button.className = className;
  button.addEventListener('click', () => {
    mark();
    showText(text);
  });
  navigation.append(button);
  return button;
};

/** Three entries; the first one has two texts of its own, and shows the first of them unless the second is chosen. */
const entries: HTMLButtonElement[] = [];
const notices: HTMLButtonElement[] = [];
const mark = (entry: number, notice = 0) => {
  entries.forEach((button, index) => button.setAttribute('aria-current', String(index === entry)));
  notices.forEach((button, index) => button.setAttribute('aria-current', String(entry === 0 && index === notice)));
};

entries.push(addEntry(texts.labels.safety, texts.safety[0], () => mark(0)));
texts.safety.forEach((text, index) => notices.push(addEntry(text.title, text, () => mark(0, index), 'sub')));
entries.push(addEntry(texts.privacy.title, texts.privacy, () => mark(1)));
entries.push(addEntry(texts.service.title, texts.service, () => mark(2)));

document.documentElement.lang = texts.language;
find('h1').textContent = texts.labels.header;
find('footer span').textContent = texts.labels.agree;
confirm.textContent = texts.labels.confirm;
cancel.textContent = texts.labels.cancel;
mark(0);
showText(texts.safety[0]);

checkBox.addEventListener('change', () => {
  confirm.disabled = !checkBox.checked;
  tellHost(SHELL_CHANNELS.AGREEMENT_CONFIRMED, checkBox.checked);
});
confirm.addEventListener('click', () => tellHost(SHELL_CHANNELS.AGREEMENT_ACCEPTED, checkBox.checked));
cancel.addEventListener('click', () => tellHost(SHELL_CHANNELS.AGREEMENT_CANCELLED));
