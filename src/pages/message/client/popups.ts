import { partition } from 'lodash-es';
import type { MessageRecord } from '@/protocol/message-record';

type Kind = 'cards' | 'dialogs';

const without = (list: MessageRecord[], uuid: string) => list.filter(message => message.uuid !== uuid);
const isFromMachine = ({ isLocal, category }: MessageRecord) => Boolean(isLocal) && category === 'device';

/** What comes up by itself: cards, oldest first, and dialogs. Each message does so once in a run. */
export class Popups {
  cards: MessageRecord[] = [];
  dialogs: MessageRecord[] = [];
  maxCards = 5;

  private readonly known: Record<Kind, Set<string>> = { cards: new Set(), dialogs: new Set() };
  /** What may not cover the screens of a running job. */
  private waiting: { kind: Kind; message: MessageRecord }[] = [];
  private jobRuns = false;

  /** Gives the card that had to leave for this one. */
  showCard(message: MessageRecord): MessageRecord | undefined {
    if (!this.comesUp('cards', message)) return undefined;
    this.cards = [...this.cards, message];
    return this.cards.length > this.maxCards ? this.shiftCard() : undefined;
  }

  showDialog(message: MessageRecord): void {
    if (this.comesUp('dialogs', message)) this.dialogs = [message, ...this.dialogs];
  }

  /** The user asks for it, so it may come as often as they like. */
  openDialog(message: MessageRecord): void {
    this.known.dialogs.add(message.uuid);
    this.dialogs = [message, ...without(this.dialogs, message.uuid)];
  }

  shiftCard(): MessageRecord | undefined {
    const [first, ...rest] = this.cards;
    this.cards = rest;
    return first;
  }

  /** Whether it was there. */
  close(kind: Kind, uuid: string): boolean {
    this.waiting = this.waiting.filter(entry => entry.kind !== kind || entry.message.uuid !== uuid);
    const count = this[kind].length;
    this[kind] = without(this[kind], uuid);
    return this[kind].length < count;
  }

  clear(): void {
    [this.cards, this.dialogs, this.waiting] = [[], [], []];
  }

  /** Another user may get the same messages, so what was still to be seen counts as unseen. */
  dropOnline(): void {
    for (const kind of ['cards', 'dialogs'] as const) {
      const waiting = this.waiting.filter(entry => entry.kind === kind).map(({ message }) => message);
      for (const { uuid, isLocal } of [...this[kind], ...waiting]) if (!isLocal) this.known[kind].delete(uuid);
      this[kind] = this[kind].filter(({ isLocal }) => isLocal);
    }
    this.waiting = this.waiting.filter(({ message }) => message.isLocal);
  }

  /** While a machine works, only what machines send comes up; the rest follows afterwards. */
  setJobRuns(jobRuns: boolean): void {
    if (jobRuns === this.jobRuns) return;
    this.jobRuns = jobRuns;
    if (jobRuns) this.takeBack();
    else this.showWaiting();
  }

  private takeBack(): void {
    const [cards, otherCards] = partition(this.cards, isFromMachine);
    // What the user has opened counts as read, and stays.
    const [dialogs, otherDialogs] = partition(
      this.dialogs,
      dialog => isFromMachine(dialog) || dialog.status === 'read',
    );
    Object.assign(this, { cards, dialogs });
    // In the order in which they came up.
    for (const message of otherDialogs.reverse()) this.waiting.push({ kind: 'dialogs', message });
    for (const message of otherCards) this.waiting.push({ kind: 'cards', message });
  }

  private showWaiting(): void {
    const { waiting } = this;
    this.waiting = [];
    for (const { kind, message } of waiting) {
      if (message.status === 'read') continue;
      this.known[kind].delete(message.uuid);
      if (kind === 'cards') this.showCard(message);
      else this.showDialog(message);
    }
  }

  /** Whether a message comes up now. It does so once, and may have to wait for the end of a job. */
  private comesUp(kind: Kind, message: MessageRecord): boolean {
    if (this.known[kind].has(message.uuid)) return false;
    this.known[kind].add(message.uuid);
    if (!this.jobRuns || isFromMachine(message)) return true;
    this.waiting.push({ kind, message });
    return false;
  }
}
