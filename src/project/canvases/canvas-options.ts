/*
 * Builds the options with which the editor's canvases are made: margins, grid colours, selection
 * handles, cursors, vector editing and extension plug-ins. The canvas handlers must have been
 * provided before, because `canvasHandlers()` throws otherwise. The grid colours and the reading
 * callback are taken when the options are built, whereas the device extension is looked up each
 * time a plug-in is asked for. Callbacks for editing steps all end in `track`.
 */
import { HANDLE_MODE, RULER_POSITION } from '@/canvas/enums';
import type { CanvasOptions } from '@/canvas/q-canvas/options';
import type { RulerPluginOptions } from '@/canvas/plugins/ruler-plugin';
import { GRID_COLOR_CONFIG, TRANSFORMER_LINE_COLOR } from '@/protocol/canvas-defaults';
import { DEFAULT_HIT_AREA_ENABLED, getAutoAdjustViewPadding } from '../editor-constants';
import { neighbours } from '../neighbours';
import { canvasHandlers } from './canvas-handlers';
import { drawingParts } from './drawing-parts';
import { track } from './tracking';

/** Thickness of a ruler, in pixels. */
const RULER_SIZE = 20;
/** The strip that comes with a selection covers nothing of the sheet: so much is left free above it. */
export const STRIP_HEIGHT = 84;

/**
 * Each row holds the cursor's name, its image file and its hot spot. The name and the file can
 * differ: `vectorMove` gives `images/v-move.svg` with the style `6 6,auto`, where `auto` is the
 * fallback that CSS requires after an image.
 */
const CURSORS: CanvasOptions['cursorConfig'] = [
  ['pen', 'pen', '2 2'],
  ['cutter', 'cutter', '5 5'],
  ['magicWand', 'magicWand', '6 6'],
  ['vectorPointAdd', 'vectorPointAdd', '6 6'],
  ['cutting', 'cutting', '6 6'],
  ['eraser', 'eraser', '6 6'],
  ['vectorMove', 'v-move', '6 6'],
  ['draw', 'draw', '6 6'],
  ['tangent-line-draw', 'tangent-line-draw', '12 12'],
  ['drawClose', 'draw-close', '6 6'],
  ['cursor-rotate-up', 'cursor-rotate-up', '6 6'],
  ['text-add', 'text-add', '12 12'],
  ['measure-tool', 'measure-tool', '12 12'],
].map(([name, image, hotSpot]) => ({ name, url: `images/${image}.svg`, style: `${hotSpot},auto` }));

/**
 * Colours are numbers here, as the ruler is drawn on the canvas, while its cursors are CSS values
 * with hot spot and fallback.
 */
export const RULER_OPTIONS: RulerPluginOptions = {
  positions: [RULER_POSITION.TOP, RULER_POSITION.LEFT],
  pixelPerUnit: 1,
  backgroundColor: 0xffffff,
  scaleColor: 0xd5d7d7,
  scaleAlpha: 1,
  borderColor: 0xd5d7d7,
  fontColor: 0xd5d7d7,
  markColor: 0x00c800,
  markAlpha: 0.1,
  cursorConfig: {
    vertical: 'url(images/ruler-ew-resize.svg) 12 12,auto',
    horizontal: 'url(images/ruler-ns-resize.svg) 12 12,auto',
    remove: 'url(images/ruler-remove.svg) 3 3,auto',
    default: 'default',
  },
};

/** How the editor's canvases differ from others. `rotator` describes the button that turns the selection. */
export function editorCanvasOptions(enableRule: boolean, rotator: Record<string, unknown>): CanvasOptions {
  // Makes a callback for one event. The vector editor may report a bare string, which becomes `{
  // type: data }`; an object or nothing is passed on as it is.
  const trackWith = (event: string) => (data?: unknown) =>
    track(event, typeof data === 'string' ? { type: data } : (data as Record<string, unknown>));
  // With rulers the drawing starts 20 pixels from the left and 20 + 84 = 104 from the top; without
  // them both offsets are 0, and the strip gets no room either.
  const margin = enableRule ? RULER_SIZE : 0;
  // The handle style for the `lock` mode: an empty `keepHandles` names no handle to keep, and the
  // rotator has no distance.
  const lock = {
    shape: 'component',
    shapeAttrs: {},
    hitAreaPadding: 2,
    minSize: 0,
    keepHandles: [],
    rotatorDistance: 0,
  };
  return {
    viewportConfig: {
      offsetX: margin,
      offsetY: margin + (enableRule ? STRIP_HEIGHT : 0),
      offsetBottom: 0,
      grid: { ...GRID_COLOR_CONFIG[canvasHandlers().view.grid.color] },
    },
    transformerConfig: {
      boundingBoxes: 'all',
      defaultHandleMode: HANDLE_MODE.pixi,
      handleModes: {
        lock: { handleStyle: lock },
        pixi: {
          handleStyle: { outlineColor: TRANSFORMER_LINE_COLOR, radius: 8, shapeAttrs: rotator },
        },
      },
      wireframeStyle: { color: TRANSFORMER_LINE_COLOR, thickness: 1 },
      showRotatorLine: false,
    },
    textCurveConfig: {
      zIndex: 2,
      autoAdjustViewPadding: getAutoAdjustViewPadding(),
      styleOpts: {
        outlineColor: TRANSFORMER_LINE_COLOR,
        shape: 'component',
        shapeAttrs: drawingParts().textCurveHandle?.() ?? {},
      },
      handlePathStyle: { color: TRANSFORMER_LINE_COLOR },
      lifecycle: { onDragEnd: (text?: { id?: string }) => track('textCurve', { id: text?.id ?? '' }) },
    },
    cursorConfig: CURSORS,
    vectorEditorConfig: {
      enable: true,
      onReading: canvasHandlers().onReading,
      lifeCycleConfig: {
        // The start is reported without data from the editor, so the type is fixed here, unlike
        // the steps below that pass on what they are given.
        onStart: () => track('vectorEditor', { type: 'doubleClick' }),
        onAnchorTypeChange: trackWith('anchorTypeChange'),
        onAnchorAdd: trackWith('anchorAdd'),
        onFusionNode: trackWith('fusionNode'),
        onExitVectorDraw: trackWith('vectorExit'),
        parseNode: trackWith('parseNode'),
      },
    },
    extConfig: {
      // Asked by plug-in name. Without an extension the answer is `null`; with one that has no
      // maker of that name it is `undefined`, so a caller has to expect both.
      getPlugin(name) {
        const { ext } = neighbours.device;
        // The maker receives the extension itself, so the plug-in it returns works with the one
        // that is connected at this moment.
        return ext ? ext.canvasPlugin?.[name]?.update({ ext }) : null;
      },
    },
    shortcutKeyConfig: { multiSelectKey: 'Shift' },
    hitAreaConfig: { enabled: DEFAULT_HIT_AREA_ENABLED, expansion: { padding: 3 } },
  };
}
