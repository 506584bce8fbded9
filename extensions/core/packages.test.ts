import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { beforeAll, expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { deviceModels, parseProductByVersion } from '@/protocol/device-models';
import type { extensionOf } from './model-extension';

const ROOT = `${import.meta.dirname}/..`;
const packages = readdirSync(ROOT).filter(name => existsSync(`${ROOT}/${name}/index.ts`));
/** Say how an element is worked on at all; sets of parameters don't hold them. */
const OF_ELEMENT = ['processIgnore', 'processingType', 'materialType', 'powerRange'];

// The build puts it in.
beforeAll(() => void vi.stubGlobal('EXTENSION_VERSION', '1.0.0'));

it.each(packages)('%s serves its own machine, and keeps each value that it shows', async name => {
  const { extId } = JSON.parse(readFileSync(`${ROOT}/${name}/package.json`, 'utf8'));
  const { Ext } = (await import(`../${name}/index.ts`)) as { Ext: ReturnType<typeof extensionOf> };
  const { config, elementFields, elementValues } = new Ext({} as Contexts).model;
  expect(config.id).toBe(extId);
  const numbers = deviceModels.filter(model => model.extId === extId).map(({ versionId }) => versionId);
  expect(numbers.map(number => parseProductByVersion(`V1.${number}.1`, deviceModels))).toEqual([extId]);
  for (const [type, fields] of Object.entries(elementFields)) {
    const shown = fields.map(field => (typeof field === 'string' ? field : field.name));
    const lost = shown.filter(field => !OF_ELEMENT.includes(field) && !(field in elementValues[type]));
    expect(lost, type).toEqual([]);
  }
});
