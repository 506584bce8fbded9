/*
 * Checks how untrusted records are made sound: bad values are dropped field by field, unknown
 * fields survive, and a list of records ends up without clashing ids.
 */
import { describe, expect, it } from 'vitest';
import { checkElementRecord, checkElementRecords } from './check-record';

describe('records from outside', () => {
  it('keep what is sound and what nobody knows', () => {
    // Parsed from text because `JSON.parse` makes `__proto__` an ordinary own key, whereas an
    // object literal would set the prototype.
    const input =
      JSON.parse(`{"type": "RECT", "id": 7, "x": null, "y": "12.5", "width": 10, "scale": {"x": 2, "y": null},
      "stroke": {"width": "wide", "color": 255}, "fill": 3, "future": {"deep": [1]}, "__proto__": {"polluted": true}}`);
    const record = checkElementRecord(input)!;
    expect(record).toEqual({
      type: 'RECT',
      id: '7',
      y: 12.5,
      width: 10,
      scale: { x: 2 },
      stroke: { color: 255 },
      future: { deep: [1] },
    });
    expect(record.polluted).toBeUndefined();
    expect(record.future).not.toBe(input.future);
  });

  it('lose points that lie nowhere, in pairs', () => {
    // One bad coordinate takes its partner along, or all later x and y would swap places; null
    // must not pass as 0.
    expect(checkElementRecord({ type: 'POLYGON', points: [0, 0, null, 5, Number.NaN, 1, 9, 9] })!.points).toEqual([
      0, 0, 9, 9,
    ]);
    // Handles are keyed by point number, so losing a point discards them all.
    const pen = { type: 'PEN', points: [{ x: 1, y: 2 }, { x: 1 }], controlPoints: { 1: [] } };
    expect(checkElementRecord(pen)).toEqual({ type: 'PEN', points: [{ x: 1, y: 2 }] });
  });

  it('get an id of their own, and tell whose settings they need', () => {
    const { records, unreadable, renewedIds } = checkElementRecords([
      { type: 'RECT', id: 'a' },
      { type: 'LINE', id: 'a' },
      { type: 'LINE' },
      'nonsense',
    ]);
    expect(records.map(({ type }) => type)).toEqual(['RECT', 'LINE', 'LINE']);
    expect([records[0].id, unreadable]).toEqual(['a', ['nonsense']]);
    // The first holder keeps the id; a record that came without one isn't listed, having no former
    // settings.
    expect(renewedIds).toEqual([{ id: records[1].id, formerId: 'a' }]);
    expect(records[1].id).not.toBe('a');
  });

  it('have no id or tag that every object knows', () => {
    const [record] = checkElementRecords([
      { type: 'RECT', id: '__proto__', groupTag: '__proto__', layerTag: '#0' },
    ]).records;
    expect(record).toEqual({ type: 'RECT', id: expect.not.stringMatching('__proto__'), layerTag: '#0' });
  });
});
