/*
 * Checks that the fraction is dropped and each part is padded.
 */
import { expect, it } from 'vitest';
import { formatTime } from './format-time';

it('formats durations', () => expect(formatTime(3725.9)).toBe('01:02:05'));
