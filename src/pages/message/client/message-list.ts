/*
 * Keeps local and online messages together in one array and answers questions about it. Sorting
 * and dropping replace or reorder `all`, while `unread` and `wanted` filter it afresh on each
 * access, so they follow its current order and need no upkeep. `category` and `onlyUnRead` are the
 * filter that `wanted` applies.
 */
import { countBy } from 'lodash-es';
import type { MessageCategory, MessageRecord } from '@/protocol/message-record';

export type CategoryCounts = Record<MessageCategory, number>;

export const newestFirst = (one: MessageRecord, other: MessageRecord): number => other.createdAt - one.createdAt;
/**
 * A pinned record against an unpinned one gives 0 - 1 = -1 and goes first; equal pins give 0,
 * which falls through to the time.
 */
const inOrder = (one: MessageRecord, other: MessageRecord) =>
  Number(Boolean(other.isPin)) - Number(Boolean(one.isPin)) || newestFirst(one, other);

export const countCategories = (messages: MessageRecord[]): CategoryCounts => {
  const counted = messages.filter(({ category }) => category);
  // The zeros come first, so counts overwrite them and a category without messages still has its
  // 0.
  return { device: 0, system: 0, app: 0, activity: 0, ...countBy(counted, 'category') };
};

/** All messages, online and local, and which of them the user wants to see. */
export class MessageList {
  all: MessageRecord[] = [];
  category?: MessageCategory;
  onlyUnRead = false;

  find(uuid: string): MessageRecord | undefined {
    return this.all.find(message => message.uuid === uuid);
  }

  dropOnline(): void {
    this.all = this.all.filter(({ isLocal }) => isLocal);
  }

  /** Pinned ones first, then the newest. */
  sort(): void {
    this.all.sort(inOrder);
  }

  get unread(): MessageRecord[] {
    return this.all.filter(({ status, isHide }) => status !== 'read' && !isHide);
  }

  get wanted(): MessageRecord[] {
    return this.all.filter(
      ({ category, status }) =>
        (!this.category || category === this.category) && (!this.onlyUnRead || status === 'unread'),
    );
  }
}
