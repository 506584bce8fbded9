// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
import QarroSelect from './qarro-select.vue';
import RightSideBarLayout from './right-side-bar-layout.vue';
import XTipsContent from './tips-content.vue';

it.each([
  ['official', true, 0, []],
  ['official', true, 1, ['customize']],
  ['customize', true, 0, ['official']],
  ['customize', false, 0, []],
])(
  'parameters: from %s, reference supported %s, a click on entry %i gives %j',
  async (value, support, entry, expected) => {
    const changed = vi.fn();
    const updated = vi.fn();
    const props = { materialId: 1, value, supportOfficial: support, onFormChange: changed, onUpdateValue: updated };
    const { root } = await mount(QarroSelect, props);
    root.querySelectorAll('li')[entry].click();
    expect(updated.mock.calls.map(call => call[0])).toEqual(expected);
    expect(changed.mock.calls.map(call => call[0])).toEqual(expected);
  },
);

it('shows no parameters without a material', async () => {
  expect((await mount(QarroSelect, { value: 'official' })).root.textContent).toBe('');
});

it('draws only web links into a tip', async () => {
  const footer = [
    { label: 'Help', props: { href: 'https://example.com' } },
    { label: 'Button', type: 'button' },
    { label: 'Bad', props: { href: 'javascript:alert(1)' } },
  ];
  const { root } = await mount(XTipsContent, { images: [], title: '<b>T</b>', footer });
  expect([...root.querySelectorAll('a')].map(link => link.getAttribute('href'))).toEqual(['https://example.com', null]);
  expect([root.querySelector('.x-tips__images'), root.querySelector('b')]).toEqual([null, null]);
});

it.each([
  [undefined, 'TitleCaution'],
  ['bottom', 'Title'],
])('side bar aligned %s shows "%s"', async (verticalAlign, text) => {
  const slots = { title: () => 'Title', caution: () => 'Caution' };
  const { root } = await mount(RightSideBarLayout, verticalAlign ? { verticalAlign } : {}, slots);
  expect(root.textContent).toBe(text);
});
