import { describe, expect, it } from 'vitest';
import '@/project/testing/fake-host';
import { LASER_SCOPES } from '@/protocol/element-parameters';
import { findText, mergeTexts } from '@/texts/text-tree';
import base from '@/texts/locales/en-US/base.json';
import main from '@/texts/locales/en-US/main.json';
import own from '@/texts/locales/en-US/own.json';
import { builtInFields } from './built-in-fields';
import { rememberFolding } from './collapsable';
import { parseFields, parseRules } from './parse-fields';

describe('fields', () => {
  it('are written out for the values that they show', () => {
    const own = { name: 'frequency', label: 'Own' };
    const names = (values: object) => parseFields(['powerRange', 'breakPointCount', 'nobody', own], values);
    expect(names({ breakPointMode: 'count' })).toEqual([own]);
    const shown = names({
      bitmapMode: 'grayscale',
      bitmapEngraveMode: 'dot',
      processingLightSource: 'red',
      enableBreakPoint: true,
      breakPointMode: 'count',
    });
    expect(shown.map(({ name }) => name)).toEqual(['powerMinMaxRange', 'breakPointCount', 'frequency']);
    expect(shown[2]).toMatchObject({ label: 'Own', widget: 'slider' });
    shown[2].widgetAttrs!.max = 1;
    expect(builtInFields.frequency.widgetAttrs!.max).toBe(60);
  });

  it('let nobody empty a number that the laser needs', () => {
    const typed = Object.keys(LASER_SCOPES).map(name => builtInFields[name as keyof typeof LASER_SCOPES]);
    // A slider always has a value.
    const emptied = typed.filter(({ widget, widgetAttrs }) => widget !== 'slider' && widgetAttrs?.allowEmpty !== false);
    expect(emptied.map(({ name }) => name)).toEqual([]);
  });

  it('have texts', () => {
    const texts = mergeTexts(mergeTexts(base, main), own);
    const labels = Object.values(builtInFields).flatMap(({ label, widgetAttrs }) => [
      ...(label ? [label] : []),
      ...((widgetAttrs?.options ?? []) as { label: string }[]).map(option => option.label),
    ]);
    expect(labels.filter(label => typeof findText(texts, label) !== 'string')).toEqual([]);
  });

  it('fold by themselves, also inside of others', () => {
    const group = (name: string, childs = [{ name: `${name}-child` }]) => ({ name, collapsable: true, childs });
    const list = () => rememberFolding([group('a', [group('b')]), group('c')]);
    list()[0].childs![0].onCollapseStateChange!(true);
    const [a, c] = list();
    expect([a, a.childs![0], c].map(field => field.currentCollapseState)).toEqual([undefined, true, undefined]);
  });
});

it('names rules', () => {
  expect(Object.keys(parseRules(['catchMode', 'unknown', { diameter: [] }]))).toEqual(['catchMode', 'diameter']);
});
