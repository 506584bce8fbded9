import { nextTick, ref } from 'vue';
import { postMessageToAllView } from '@/platform/view-messages';
import type { GuideStep } from './guide-steps';

/** Stands over a control of another page, so that the tour can point at it and the user can press it. */
export interface GuidePlace {
  id: string;
  class?: string;
  style?: Record<keyof Place, string>;
  pictures?: string[];
}

type Place = Record<'width' | 'height' | 'top' | 'left', number>;

export interface PlaceQuestion {
  element: string;
  alias?: string;
  offset?: { x: number; y: number };
}

const idOf = (selector: string) => selector.replace(/^#/, '');

/** The places that a tour points at. Only the pages know where their controls are, so they are asked. */
export function useGuidePlaces(onMoved: () => void) {
  const elements = ref<GuidePlace[]>([]);

  function place(steps: readonly GuideStep[]): void {
    elements.value = steps.map(({ element, alias, class: name, occupancyRender }) => ({
      id: idOf(alias ?? element),
      class: name,
      pictures: occupancyRender,
    }));
    askForPlaces(steps);
  }

  function askForPlaces(steps: readonly GuideStep[]): void {
    for (const { element, alias, offset, common } of steps) {
      const payload = { element, alias, offset };
      if (common) findOwnPlace(payload);
      else void postMessageToAllView({ type: 'getElementPosition', payload });
    }
  }

  function findOwnPlace(origin: PlaceQuestion): void {
    const result = document.querySelector(origin.element)?.getBoundingClientRect();
    if (result) updatePosition({ origin, result });
  }

  /** Projects in the background answer too: what isn't shown has no size. */
  function updatePosition({ origin, result }: { origin: PlaceQuestion; result: Place }): void {
    const { element, alias, offset = { x: 0, y: 0 } } = origin;
    const known = elements.value.find(({ id }) => id === idOf(alias ?? element));
    if (!known || !result?.width) return;
    const { width, height, top, left } = result;
    known.style = {
      width: `${width}px`,
      height: `${height}px`,
      top: `${top + offset.y}px`,
      left: `${left + offset.x}px`,
    };
    void nextTick(onMoved);
  }

  return { elements, place, askForPlaces, updatePosition };
}
