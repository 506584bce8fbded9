/*
 * Derives the lists of cards that the library shows from the material store. Each list is a
 * computed value that goes through the same format function, so a change of language or mode
 * reaches them all.
 */
import { computed } from 'vue';
import { MaterialOrigin } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { deviceValues } from '@/project/device-values';
import { neighbours } from '@/project/neighbours';
import { useLocaleStore } from '@/project/stores/locale-store';
import { translate } from '@/texts';
import { toCards } from './material-cards';
import { useMaterialStore } from './material-store';

/**
 * Caps the short list of recommendations. The full one remains available next to it.
 */
const FIRST_SHOWN = 30;

/** The store's materials as cards, in the language and for the machine and mode of now. */
export function useMaterialCards() {
  const store = useMaterialStore();
  const locale = useLocaleStore();

  // Reads language, mode and machine at each call and not once at setup, which ties the computed
  // lists below to the present values.
  const format = (materials: Material[]) =>
    toCards(materials, {
      language: locale.langKey,
      translate,
      mode: deviceValues.mode as unknown,
      identifier: neighbours.device.ext?.config.productID,
    });
  const popular = computed(() => format(store.materialList));
  const allRecommended = computed(() => format(store.inWordsOfMachine(store.recommendMaterialList)));
  // With 45 recommendations the short list has the first 30. For the recognised materials each
  // record is copied before its origin is set, so the store's own records keep theirs. The current
  // card is looked up among the popular ones, under 0 when no material is set, and is undefined if
  // none matches.
  return {
    format,
    popular,
    allRecommended,
    recommended: computed(() => allRecommended.value.slice(0, FIRST_SHOWN)),
    seen: computed(() =>
      format(
        store
          .inWordsOfMachine(store.imgRecommendMaterialDetailList)
          .map(material => ({ ...material, origin: MaterialOrigin.VISUALLY_IDENTIFY })),
      ),
    ),
    current: computed(() => popular.value.find(({ value }) => value === (deviceValues.material ?? 0))),
  };
}
