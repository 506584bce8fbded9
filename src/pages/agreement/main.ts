import { getBridge } from '@/platform/get-bridge';
import { SHELL_CHANNELS } from '@/protocol/channels';
import type { HostChannel } from '@/protocol/host-channels';
import './agreement.css';

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!;
const tellHost = (channel: HostChannel, checked?: boolean) =>
  void getBridge()?.postMessageToMain(`MAIN_PROCESS:${channel}`, checked);

const checkBox = find<HTMLInputElement>('input');
const confirm = find<HTMLButtonElement>('#confirm');
const articles = [...document.querySelectorAll('article')];
const entries = [...document.querySelectorAll<HTMLButtonElement>('nav button')];

for (const entry of entries)
  entry.addEventListener('click', () => {
    const { shows } = entry.dataset;
    for (const other of entries) other.setAttribute('aria-current', String(other.dataset.shows === shows));
    articles.forEach((article, index) => (article.hidden = String(index) !== shows));
  });

checkBox.addEventListener('change', () => {
  confirm.disabled = !checkBox.checked;
  tellHost(SHELL_CHANNELS.AGREEMENT_CONFIRMED, checkBox.checked);
});
confirm.addEventListener('click', () => tellHost(SHELL_CHANNELS.AGREEMENT_ACCEPTED, checkBox.checked));
find('#cancel').addEventListener('click', () => tellHost(SHELL_CHANNELS.AGREEMENT_CANCELLED));
