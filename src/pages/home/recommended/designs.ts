import { UserSubscriptionType } from '@/protocol/user';
import type { Design } from '@/platform/services/community';
import { getOssProcessedImage } from '@/platform/url';

const CARD = 'm_fill,w_400,h_300';

/** A card's picture. One that moves lets its first frame stand there until the pointer comes. */
export function toPictures({ cover = '', extra }: Design): { ossImageUrl: string; gifFormatUrl?: string } {
  const address = extra?.blockCover || cover;
  const still = getOssProcessedImage(address, CARD, 'webp');
  return address.toLowerCase().endsWith('.gif')
    ? { ossImageUrl: getOssProcessedImage(address, '', 'webp'), gifFormatUrl: still }
    : { ossImageUrl: still };
}

/** So many designs fill whole rows; up to ten of them are all shown. */
export function visibleCount(count: number, columns: number): number {
  const needed = Math.ceil(count / columns);
  return needed * columns > 10 ? Math.floor(count / columns) * columns : count;
}

export interface Price {
  /** For everybody; nothing where members see only theirs. */
  plain?: string;
  member?: { plan: 'Pro' | 'ProPlus'; price: string };
}

const { Pro, ProPlus } = UserSubscriptionType;
const toAmount = (price = 0) => (price === 0 ? 'Free' : `$${price}`);

/** Only designs that are sold have a price. */
export function toPrice(design: Design, subscription: UserSubscriptionType): Price | undefined {
  const { forSale, hasDiscount, discount, origPrice, priceForSub, subscriptionAttr, type } = design;
  if (!forSale) return undefined;
  const plain = `$${hasDiscount ? discount?.disPrice : origPrice}`;
  const plan = subscription === ProPlus ? 'ProPlus' : 'Pro';
  const amount = plan === 'ProPlus' ? priceForSub?.proPlusPrice : priceForSub?.proPrice;
  const member = { plan, price: subscriptionAttr === 'free' ? 'Free' : toAmount(amount) } as const;
  if (subscription === Pro || subscription === ProPlus) return type === 'qitems' ? { plain } : { member };
  return priceForSub ? { plain, member } : { plain };
}
