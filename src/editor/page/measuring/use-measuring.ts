/*
 * Lets the user measure distances by putting a plugin on the current canvas and passing its points
 * to the tool info store. `open` registers the plugin, whose pointer callbacks run `show`, and
 * `close` takes it off again. The running measurement and `isActive` belong to the module, so all
 * users of `useMeasuring` share them.
 */
import { ref } from 'vue';
import { EDIT_MODE } from '@/canvas/enums';
import { MeasurePlugin, type MeasuredPoints } from '@/canvas/plugins/measure-plugin';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useEditorStore } from '@/project/stores/editor-store';
import { emptyMeasurement, useToolInfoStore } from './tool-info-store';

/** The tool in hand while the user measures. */
export const MEASURING_MODE = EDIT_MODE.SELECT;

const isActive = ref(false);
/** What is measured may begin on a guide, which would take the press for itself. */
const setGuides = (canvas: QCanvas, areMovable: boolean) =>
  canvas.getPluginByName('ruler')?.updateConfig?.({ rulerGuideEnabled: areMovable });
/**
 * Keeps the canvas along with the plugin, so that `close` cleans up the one it was opened on, even
 * if another is current by then.
 */
let measured: { canvas: QCanvas; plugin: MeasurePlugin } | undefined;

function show(_event: unknown, { startPoint: start, endPoint: end }: MeasuredPoints): void {
  // Without both points there is no length yet. From (50, 80) to (150, 80) it is 100.
  const length = start && end ? Math.hypot(end.x - start.x, end.y - start.y) : undefined;
  const place = (point: MeasuredPoints['startPoint']) => (point ? { x: point.x, y: point.y } : undefined);
  useToolInfoStore().data = [
    { attr: 'length', value: length },
    { attr: 'start', value: place(start) },
    { attr: 'end', value: place(end) },
  ];
}

function close(): void {
  if (!measured) return;
  const { canvas, plugin } = measured;
  // Forgotten before the plugin goes, so that a second `close` from there on finds nothing to do.
  measured = undefined;
  canvas.unRegisterPlugin(plugin);
  setGuides(canvas, true);
  isActive.value = false;
}

function open(): void {
  // Ends a running measurement first: otherwise its plugin would stay on the canvas with nothing
  // left that refers to it.
  close();
  const editor = useEditorStore();
  editor.exitCanvasAllEditing();
  editor.updateEditMode(MEASURING_MODE);
  const { canvas } = editor;
  if (!canvas) return;
  const plugin = new MeasurePlugin({
    pointerDown: show,
    pointerMove: show,
    // Covers a plugin that is destroyed by something other than `close`.
    afterDestroy: () => (isActive.value = false),
    // A selected element would take the next click for itself.
    afterSelect: () => canvas.clearSelected(),
  });
  canvas.clearSelected();
  measured = { canvas, plugin };
  canvas.registerPlugin(plugin);
  setGuides(canvas, false);
  // Takes the figures of the previous measurement off the panel before the first click.
  useToolInfoStore().data = emptyMeasurement();
  isActive.value = true;
}

/** Distances on the current canvas. */
export const useMeasuring = () => ({ isActive, open, close });
