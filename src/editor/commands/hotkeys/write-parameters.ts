/*
 * Puts what the device's data source holds for one selected element onto the canvas as indented
 * JSON text.
 */
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { useImportStore } from '@/project/stores/import-store';
import { useSettingStore } from '@/project/stores/setting-store';
import { activeBlockOf, type ElementParameters } from '@/protocol/element-parameters';

/** Places the processing parameters of the first selected element beside it, as a text. */
export function writeParameters(): void {
  const editor = useEditorStore();
  const element = editor.selected.data[0];
  const { ext, dataSource } = neighbours.device;
  const canvasId = dataSource?.canvasId ?? editor.currentId;
  const parameters = dataSource?.projectData.get(canvasId)?.displays?.get(element?.id ?? '') as
    ElementParameters | undefined;
  // With nothing selected the lookup above ran with an empty id; this one check covers that, a
  // missing `ext` and an element without parameters.
  if (!element || !ext || !parameters) return;
  const time = new Date().toLocaleString('sv-SE');
  const values = activeBlockOf(parameters.data[parameters.processingType]);
  // `version` and `time` come last, so they win over values of the same name.
  const text = JSON.stringify({ ...values, version: useSettingStore().version, time }, null, 2);
  // An element at y 10 with height 30 gets its text at y 42.
  const { x = 0, y = 0, height = 0 } = element;
  void useImportStore().addTextToCanvas({
    text,
    offsetX: x,
    offsetY: y + height + 2,
    attrs: { style: { fontSize: 6 } },
  });
}
