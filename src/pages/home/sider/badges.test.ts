import { expect, it } from 'vitest';
import { MachineType } from '@/protocol/processing';
import { UserBadgeStatus } from '@/protocol/user';
import { toBadges } from './badges';

const { LASER, PRINT } = MachineType;
const { LEARNED, UNLEARN, UNGET } = UserBadgeStatus;

it('shows finished trainings first, and none that the user doesn’t have', () => {
  const types = (laser: UserBadgeStatus, print: UserBadgeStatus) =>
    toBadges({ [LASER]: laser, [PRINT]: print }).map(({ type }) => type);
  expect(types(UNLEARN, LEARNED)).toEqual([PRINT, LASER]);
  expect(types(UNLEARN, UNLEARN)).toEqual([LASER, PRINT]);
  expect(types(UNGET, UNLEARN)).toEqual([PRINT]);
  const [badge] = toBadges({ [LASER]: LEARNED, [PRINT]: UNGET }, { brightBadge: 'https://a.example/b.png' });
  expect(badge?.url).toBe('https://a.example/b.png');
});
