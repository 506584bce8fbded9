import { partition } from 'lodash-es';
import type { MessageRecord } from '@/protocol/message-record';

type Kind = 'card' | 'dialog';

const without = (list: MessageRecord[], uuid: string) => list.filter(message => message.uuid !== uuid);
const isFromMachine = ({ isLocal, category }: MessageRecord) => Boolean(isLocal) && category === 'device';

/** What comes up by itself: cards, oldest first, and dialogs. Each message does so once in a run. */
export class Popups {
  cards: MessageRecord[] = [];
  dialogs: MessageRecord[] = [];
  maxCards = 5;

  private readonly shown: Record<Kind, Set<string>> = { card: new Set(), dialog: new Set() };
  /** What may not cover the screens of a running job. */
  private waiting: { kind: Kind; message: MessageRecord }[] = [];
  private jobRuns = false;

  /** Gives the card that had to leave for this one. */
  showCard(message: MessageRecord): MessageRecord | undefined {
    if (!this.mayShow('card', message)) return undefined;
    this.cards = [...this.cards, message];
    return this.cards.length > this.maxCards ? this.shiftCard() : undefined;
  }

  showDialog(message: MessageRecord): void {
    if (this.mayShow('dialog', message)) this.dialogs = [message, ...this.dialogs];
  }

  /** The user asks for it, so it may come as often as they like. */
  openDialog(message: MessageRecord): void {
    this.shown.dialog.add(message.uuid);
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
    const list = kind === 'card' ? 'cards' : 'dialogs';
    const count = this[list].length;
    this[list] = without(this[list], uuid);
    return this[list].length < count;
  }

  clear(): void {
    [this.cards, this.dialogs, this.waiting] = [[], [], []];
  }

  /** Another user may get the same messages, so what was still to be seen counts as unseen. */
  dropOnline(): void {
    const online = (message: MessageRecord) => !message.isLocal;
    for (const { uuid } of this.cards.filter(online)) this.shown.card.delete(uuid);
    for (const { uuid } of this.dialogs.filter(online)) this.shown.dialog.delete(uuid);
    for (const { kind, message } of this.waiting) if (online(message)) this.shown[kind].delete(message.uuid);
    this.cards = this.cards.filter(message => message.isLocal);
    this.dialogs = this.dialogs.filter(message => message.isLocal);
    this.waiting = this.waiting.filter(({ message }) => message.isLocal);
  }

  /** While a machine works, only what machines send comes up; the rest follows afterwards. */
  setJobRuns(jobRuns: boolean): void {
    if (jobRuns === this.jobRuns) return;
    this.jobRuns = jobRuns;
    if (jobRuns) {
      // What the user has opened counts as read, and stays.
      const stays = (dialog: MessageRecord) => isFromMachine(dialog) || dialog.status === 'read';
      const [cards, dialogs] = [partition(this.cards, isFromMachine), partition(this.dialogs, stays)];
      [this.cards, this.dialogs] = [cards[0], dialogs[0]];
      this.waiting = [
        ...dialogs[1].reverse().map(message => ({ kind: 'dialog' as const, message })),
        ...cards[1].map(message => ({ kind: 'card' as const, message })),
      ];
      return;
    }
    const { waiting } = this;
    this.waiting = [];
    for (const { kind, message } of waiting) {
      if (message.status === 'read') continue;
      this.shown[kind].delete(message.uuid);
      if (kind === 'card') this.showCard(message);
      else this.showDialog(message);
    }
  }

  private mayShow(kind: Kind, message: MessageRecord): boolean {
    if (this.shown[kind].has(message.uuid)) return false;
    this.shown[kind].add(message.uuid);
    if (!this.jobRuns || isFromMachine(message)) return true;
    this.waiting.push({ kind, message });
    return false;
  }
}
