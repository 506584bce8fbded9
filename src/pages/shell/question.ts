import type { Question } from '@/protocol/shell-page';
import { leadKeyboard } from './frames';

const style = `
  .question { max-width: 420px; padding: 24px; border: 0; border-radius: 4px; color: #1a1a1e;
    font: 14px/1.5 'Inter Variable', system-ui, sans-serif; box-shadow: 0 8px 32px rgb(0 0 0 / 20%); }
  .question::backdrop { background: rgb(0 0 0 / 35%); }
  .question h1 { margin: 0 0 8px; font-size: 16px; }
  .question p { margin: 0 0 20px; white-space: pre-wrap; overflow-wrap: anywhere; }
  .question form { display: flex; justify-content: flex-end; gap: 8px; }
  .question button { height: 32px; padding: 0 16px; border: 1px solid #d9d9de; border-radius: 2px; background: #fff;
    color: #1a1a1e; font: inherit; }
  .question button:focus-visible { outline: 2px solid #28be44; outline-offset: 1px; }`;

/** A question of the host itself. Escape gives the last answer. */
export const ask = ({ title, text, answers }: Question): Promise<number> =>
  new Promise(resolve => {
    const dialog = document.createElement('dialog');
    dialog.className = 'question';
    const sheet = document.createElement('style');
    sheet.textContent = style;
    const heading = document.createElement('h1');
    heading.textContent = title;
    const body = document.createElement('p');
    body.textContent = text;
    const form = document.createElement('form');
    form.method = 'dialog';
    answers.forEach((answer, index) => {
      const button = document.createElement('button');
      button.value = String(index);
      button.textContent = answer;
      button.autofocus = index === answers.length - 1;
      form.append(button);
    });
    dialog.append(sheet, heading, body, form);
    dialog.addEventListener('close', () => {
      dialog.remove();
      leadKeyboard();
      resolve(dialog.returnValue === '' ? answers.length - 1 : Number(dialog.returnValue));
    });
    document.body.append(dialog);
    dialog.showModal();
  });
