import { MachineType } from '@/protocol/processing';
import { UserBadgeStatus } from '@/protocol/user';
import type { TextKey } from '@/texts';

export interface Badge {
  type: MachineType;
  status: UserBadgeStatus;
  tooltipText: TextKey;
  /** The service's own picture. */
  url?: string;
}

const { LEARNED, UNLEARN, UNGET } = UserBadgeStatus;

/** By kind of machine and state: the hint, and the name under which the service sends the picture. */
const table = {
  [MachineType.LASER]: {
    [LEARNED]: ['v2_6.laser_safety_certification', 'brightBadge'],
    [UNLEARN]: ['v2_6.laser_safety_training', 'darkBadge'],
  },
  [MachineType.PRINT]: {
    [LEARNED]: ['v2_6.printer_maintenance_certification', 'printBrightBadge'],
    [UNLEARN]: ['v2_6.printer_training_unlock', 'printDarkBadge'],
  },
} as const;

/** The trainings that the user has or could have: finished ones first, lasers before printers. */
export const toBadges = (
  status: Record<MachineType, UserBadgeStatus>,
  pictures: Record<string, string> = {},
): Badge[] =>
  [MachineType.LASER, MachineType.PRINT]
    .flatMap(type => {
      const state = status[type];
      if (state === UNGET) return [];
      const [tooltipText, picture] = table[type][state];
      return [{ type, status: state, tooltipText, url: pictures[picture] || undefined }];
    })
    .sort((one, other) => other.status - one.status);
