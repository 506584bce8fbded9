/*
 * Joins the tint held by the mock-up store to a text field and to the floating colour panel of the
 * editor. What is typed goes to the store only if it parses as a colour; the text shown is derived
 * from the store's tint.
 */
import { computed } from 'vue';
import { EditDragglePanelType, useEditDragglePanelStore } from '@/project/stores/edit-panel-store';
import { toColorData } from '@/project/colours';
import { useMockupStore } from '../mockup-store';

/** From the window's right edge, and from its top. */
const PANEL = { right: 232, top: 172 };

/** The product's colour as a text, and the panel that offers others. */
export function useMockupColorPick() {
  const store = useMockupStore();
  const panel = useEditDragglePanelStore();
  const colorInputText = computed(() => store.modelTint.slice(1).toUpperCase());

  return {
    colorInputText,
    isMockupColorPickPanelActive: computed(
      () => panel.editDragglePanelVisible && panel.activePanel === EditDragglePanelType.MockupColorPick,
    ),
    openColorPick(): void {
      panel.updateActiveBtnPos({ x: window.innerWidth - PANEL.right, y: PANEL.top });
      panel.updateCurrentPanel(EditDragglePanelType.MockupColorPick);
    },
    handleColorInput(event: Event): void {
      const field = event.target as HTMLInputElement;
      const color = `#${field.value}`;
      // After a refused entry the computed text is unchanged, so Vue has no cause to redraw the
      // field; it is put back by hand.
      if (toColorData(color).color) store.changeModelTint(color);
      else field.value = colorInputText.value;
    },
  };
}
