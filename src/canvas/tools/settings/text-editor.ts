/**
 * Gathers the text editor's defaults in one mutable object. The text area is made invisible by its
 * tiny size and zero opacity instead of display: none, since an element that is not displayed
 * cannot take the focus. textAreaContainer is typed by a cast because a bare undefined would not
 * accept a string later.
 */
export const TEXT_EDIT_CONFIG = {
  selectionDirectionMode: 'with-none',
  selectionFillStyle: { color: 0x00c800, alpha: 0.2 },
  textCursorLineStyle: { width: 1, color: 0, native: true },
  textBoundsLineStyle: { width: 1, native: true, color: 0x008177, alpha: 0.9 },
  textBoundsBox: 'bbox',
  /** Milliseconds. */
  textCursorAnimationInterval: 500,
  recordInputDelay: 500,
  initialSelectionWhenCreate: 'all',
  initialSelectionWhenUpdate: 'end',
  aligmentWhenCreate: 'bbox-lt',
  /** Selects the element that holds the text area; the page sets it. */
  textAreaContainer: undefined as string | undefined,
  textAreaRelativeParent: '.q-canvas-container',
  textAreaClassName: 'text-edit',
  textAreaStyle: {
    position: 'fixed',
    top: '0',
    left: '0',
    whiteSpace: 'nowrap',
    textAlign: 'center',
    resize: 'none',
    width: '0.1px',
    height: '0.1px',
    opacity: '0',
  },
  useTempLayer: false,
};
