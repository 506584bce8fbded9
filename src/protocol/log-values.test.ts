import { describe, expect, it } from 'vitest';
import { toLogValue } from './log-values';

describe('toLogValue', () => {
  it('keeps the first members and tells how many are missing', () => {
    const numbers = Array.from({ length: 25 }, (_, index) => index);
    expect(toLogValue(numbers)).toEqual([...numbers.slice(0, 20), '... 5 more data.']);
    const record = Object.fromEntries(numbers.map(number => [`k${number}`, number]));
    expect(toLogValue(record)).toMatchObject({ k0: 0, k19: 19, '... more': ['k20', 'k21', 'k22', 'k23', 'k24'] });
  });

  it('drops functions and keeps their neighbours', () => {
    expect(toLogValue({ a: 1, run: () => 0, list: [1, () => 0, new Map()] })).toEqual({ a: 1, list: [1] });
  });

  it('hides secrets wherever they stand', () => {
    const shown = JSON.stringify(
      toLogValue({
        ut: 'S1',
        user: { uToken: 'S2', wifiPwd: 'S3', name: 'Ada' },
        url: 'https://x.example/a?utoken=S4&b=1&access_token=S5',
        link: 'KVXApp://open?data=S9',
        sent: JSON.stringify({ ssid: 'Net', password: 'S6 "quoted" S7', ut: 'S8' }),
      }),
    );
    expect(shown).not.toMatch(/S\d/);
    for (const text of ['Ada', 'Net']) expect(shown).toContain(text);
    expect(shown).toContain('b=1');
  });

  it('cuts long texts, such as pictures', () => {
    expect(toLogValue(['x'.repeat(1e6)])).toEqual([expect.stringMatching(/^x{10000}\.\.\. 990000 more characters\.$/)]);
  });

  it('ends in cycles and deep trees', () => {
    const loop: Record<string, unknown> = { name: 'loop' };
    loop.self = loop;
    expect(toLogValue(loop)).toEqual({ name: 'loop', self: '[Circular]' });
    expect(toLogValue({ a: { b: { c: {} } } }, { depth: 2, breadth: 20 })).toEqual({ a: { b: '[Object]' } });
  });
});
