/*
 * Runs the shared check on each picture of wood, and looks at three more discs cut into walnut.
 */
import { expect, it } from 'vitest';
import { MoveRecord } from '../../../simulator/machine/move-record';
import { cutDisc, expectCutsFound, lookAt, picturesOf } from './testing/burnt-sheet';

it.each(picturesOf({ isWood: true }))('tells cuts on %s from its grain', expectCutsFound);

it('follows a cut across dark grain', async () => {
  const discs = [
    { x: 150, y: 180, radius: 20 },
    { x: 227, y: 125, radius: 27 },
    { x: 278, y: 158, radius: 10 },
  ];
  const record = new MoveRecord();
  for (const disc of discs) cutDisc(record, disc);
  const isFree = await lookAt('walnut', record);
  // Only the centres are asked, and the list names each disc whose centre still counts as free.
  expect(discs.filter(({ x, y }) => isFree(x, y))).toEqual([]);
});
