/*
 * Runs the shared check for cuts on each picture that isn't wood.
 */
import { it } from 'vitest';
import { expectCutsFound, picturesOf } from './testing/burnt-sheet';

it.each(picturesOf({ isWood: false }))('tells cuts on %s from its pattern', expectCutsFound);
