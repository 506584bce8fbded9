import { ref, watch, type Ref } from 'vue';

/**
 * Whether the strip can be kept while it is hidden, for the next selection: making it anew takes longer than the rest of
 * selecting. Not when someone is using it: an open menu, a hint that is due or a half-typed value would stay behind.
 */
export function useKeptStrip(isShown: Ref<boolean>, strip: () => Element | undefined): Ref<boolean> {
  const isKept = ref(true);
  watch(isShown, shown => (isKept.value = shown || !(strip()?.matches(':hover, :focus-within') || isMenuOpen())));
  return isKept;
}

/** Menus hang from the page, not from what they belong to, and are hidden or empty when closed. */
const isMenuOpen = () =>
  [...document.querySelectorAll('.v-binder-follower-content')].some(({ children }) =>
    [...children].some(child => (child as HTMLElement).style.display !== 'none'),
  );
