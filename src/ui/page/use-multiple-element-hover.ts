/*
 * Merges the hover state of several elements into one flag. Listeners are attached anew whenever
 * the list or an element in it changes, and removed with the scope.
 */
import { isRef, onScopeDispose, ref, unref, watch, type Ref } from 'vue';

type Target = Ref<HTMLElement | null | undefined>;

/** Whether the pointer is over any of several elements, which count as one place. */
export function useMultipleElementHover(targets: Target[] | Ref<Target[]>): Ref<boolean> {
  const isHovered = ref(false);
  let removers: (() => void)[] = [];
  const elements = () => unref(targets).flatMap(target => target.value ?? []);
  const enter = () => (isHovered.value = true);
  // Going from one element straight to another fires a leave first; asking for :hover keeps the
  // flag true then.
  const leave = () => (isHovered.value = elements().some(element => element.matches(':hover')));
  // Emptying the list makes a second call harmless.
  const detach = () => removers.splice(0).forEach(remove => remove());

  function attach(): void {
    detach();
    removers = elements().map(element => {
      element.addEventListener('mouseenter', enter);
      element.addEventListener('mouseleave', leave);
      return () => {
        element.removeEventListener('mouseenter', enter);
        element.removeEventListener('mouseleave', leave);
      };
    });
  }
  // Runs after the redraw, when template refs are filled.
  watch(isRef(targets) ? [targets, elements] : elements, attach, { immediate: true, flush: 'post' });
  onScopeDispose(detach);
  return isHovered;
}
