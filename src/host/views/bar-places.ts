import type { Bounds } from '@/protocol/shell-page';
import { BAR_HEIGHT, placeCards, type Size, stripWith } from './bounds';
import type { PageView } from './page-view';

/** How much of the window the tab bar has: its strip, or all of it for a dialog. */
export type CommonExtent = 'min' | 'max';
/** The same for messages: nothing, as much as their cards need, or all of it. */
export type MessageExtent = 'min' | 'size' | 'max';

export class TabBarPlace {
  toggleType: CommonExtent = 'min';
  /** Hangs below the strip. */
  tip: Bounds | undefined;

  give(view: PageView): void {
    const hasAll = this.toggleType === 'max';
    const tip = hasAll ? undefined : this.tip;
    view.shape = tip ? stripWith(tip) : '';
    if (tip) view.setBounds('common_tip', { height: tip.y + tip.height });
    else view.setBounds(hasAll ? 'common_max' : 'common');
  }
}

export class MessagePlace {
  toggleMessageType: MessageExtent = 'min';
  messageViewSize: Partial<Bounds> = {};

  give(view: PageView, windowSize: Size): void {
    const hasCards = this.toggleMessageType === 'size';
    // Cards hang below the tab bar, whose buttons can still be pressed.
    view.shape = hasCards ? `inset(${BAR_HEIGHT}px 0 0)` : '';
    if (hasCards) view.setBounds('cards', placeCards(windowSize, this.messageViewSize.height));
    else view.setBounds(this.toggleMessageType === 'max' ? 'message_max' : 'message');
  }
}
