// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { openEditor } from '@/project/testing/open-editor';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { mount } from '@/ui/testing/mount';
import { createMachine } from '../testing/scripted-machine';
import ElementContainer from './element-container.vue';

const applyElementValue = vi.hoisted(() => vi.fn());
vi.mock('../parameters/use-data-source', () => ({ applyElementValue }));

it.each([
  [PROCESSING_TYPE.VECTOR_CUTTING, [['speed', 100]]],
  // A picture and an area of 300 mm/s each.
  [null, []],
])('slows down what is too fast for %s', async (processingType, calls) => {
  await openEditor();
  const ext = Object.assign(createMachine(), {
    getSpeedScope: (_: object, values: { processingType?: string }) => ({
      min: 1,
      max: values.processingType === PROCESSING_TYPE.FILL_VECTOR_ENGRAVING ? 400 : 100,
    }),
  });
  applyElementValue.mockClear();
  const elements = ['a', 'b'].map(id => ({ id, type: 'RECT' }));
  const panel = await mount(ElementContainer, {
    ext,
    elements,
    elementValues: { processingType, speed: 300 },
  });
  expect(applyElementValue.mock.calls).toEqual(calls);
  panel.unmount();
});
