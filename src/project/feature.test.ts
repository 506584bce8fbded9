import { expect, it } from 'vitest';
import { addFeature, features } from './feature';

it('takes a panel with its command as one part of an area', () => {
  const panel = { name: 'Panel' };
  const command = { labelKey: 'editor.v1_0.fill', run: () => {} } as const;
  addFeature({ parts: [{ editorParts: { dialogs: [panel] }, commands: { 'area.open': command } }] });
  expect(features.parts.dialogs).toEqual([panel]);
  expect(features.commands['area.open']).toEqual(command);
});
