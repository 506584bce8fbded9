import { EDIT_MODE } from '@/canvas/enums';
import { useEditorStore } from '@/project/stores/editor-store';
import { QCanvasManager } from '@/project/canvases/registry';

/** Moves the view while the space bar is held. */
export function createQuickHand(): (key: string, event: KeyboardEvent) => void {
  let disarm: (() => void) | undefined;

  function putDown(): void {
    disarm?.();
    disarm = undefined;
    QCanvasManager.canvas?.toWheelMode();
  }

  /** The release of the key isn't told when another field or window takes the keyboard meanwhile. */
  function arm(): void {
    disarm?.();
    document.addEventListener('focusin', putDown);
    window.addEventListener('blur', putDown);
    disarm = () => {
      document.removeEventListener('focusin', putDown);
      window.removeEventListener('blur', putDown);
    };
  }

  return (_key, event) => {
    if (useEditorStore().opMode === EDIT_MODE.DRAG) return;
    if (event.type === 'keyup') putDown();
    else if (!event.repeat) {
      QCanvasManager.canvas?.toDragMode();
      arm();
    }
  };
}
