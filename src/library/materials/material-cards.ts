import { hasInName } from '@/platform/search';
import { nameOfMaterial, type MaterialLanguage } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { getOssProcessedImage } from '@/platform/url';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';

interface KnifeHead {
  /** Behind "device.calderpyke." in the catalogue. */
  processHeadName: string;
  picture: string;
}
const knife = (processHeadName: string): KnifeHead => ({
  processHeadName,
  picture: `/images/knife-heads/${processHeadName.replaceAll('_', '-')}.svg`,
});

/** The heads of the ways to work with knives. A material that has several is for the first of them. */
export const KNIFE_MAP: Record<string, KnifeHead> = {
  [PROCESSING_TYPE.KNIFE_CUTTING]: knife('passive_knife_head'),
  [PROCESSING_TYPE.ACTIVE_KNIFE_CUT]: knife('active_knife_head'),
  [PROCESSING_TYPE.ACTIVE_DISC_PRESS]: knife('active_disc_knife'),
};

/** Their pictures are drawn a little larger than their frame. */
export const MATERIAL_IMAGE_SCALE = 1.16;
export const OWN_PICTURE = '/images/materials/unknown.svg';
const NO_PICTURE = '/images/materials/without-picture.svg';

/** On this model, these stand before all others. */
const FIRST: Record<string, readonly unknown[]> = { KM710: [1650, 0] };

export interface MaterialCard extends Material {
  /** The material's id. */
  value: number;
  label: string;
  imgUrl: string;
  isDangerous: boolean;
  isMirror: boolean;
  knifeProcessType: string;
  /** Where the card comes from, if not from the list. */
  origin?: string;
}

export interface CardView extends MaterialLanguage {
  mode?: unknown;
  /** The machine's product id. */
  identifier?: string;
}

const namesOf = ({ name }: Material) => (name ?? {}) as { zh?: string; en?: string };

function pictureOf({ id, image, images }: Material): string {
  const address = (image as string | undefined) || (images as string[] | undefined)?.[0];
  if (address) return getOssProcessedImage(address, 'm_fill,w_240,h_240', 'webp');
  return Number(id) > 0 ? NO_PICTURE : OWN_PICTURE;
}

/** Materials as they are shown. */
export function toCards(materials: readonly Material[], view: CardView): MaterialCard[] {
  const hasKnives = view.mode === PROCESSING_MODE.KNIFE_COMBINE;
  const cards = materials.map((material): MaterialCard => {
    const types = hasKnives ? Object.keys(KNIFE_MAP) : [];
    return {
      ...material,
      value: Number(material.id),
      label: nameOfMaterial(material, view),
      imgUrl: pictureOf(material),
      isDangerous: Boolean(material.isDangerous),
      isMirror: Boolean(material.isMirror),
      knifeProcessType: types.find(type => material.processingData?.[type]) ?? '',
    };
  });
  const first = FIRST[view.identifier ?? ''] ?? [];
  return [
    ...cards.filter(({ value }) => first.includes(value)),
    ...cards.filter(({ value }) => !first.includes(value)),
  ];
}

/** Cards whose name, as shown or in either language, contains the text, or whose code is the text. */
export function searchCards<Card extends Material & { label?: string }>(
  cards: readonly Card[],
  text: string,
  translate: CardView['translate'],
): Card[] {
  const wanted = text.trim().toLowerCase();
  if (!wanted) return [...cards];
  return cards.filter(card => {
    const { zh = '', en = '' } = namesOf(card);
    return (
      hasInName(text, card.label, translate(zh), translate(en)) || String(card.xcode ?? '').toLowerCase() === wanted
    );
  });
}
