import { merge } from 'lodash-es';
import { LASER_CYLINDER_TYPE, PROCESSING_MODE } from '@/protocol/processing';

export interface ModeOption {
  value: string;
  label: string;
  icon?: string;
  /** Name of a mode's drawing. */
  image?: string;
  tooltips?: string;
  markSuffix?: { label: string; class?: string; style?: any };
  tutorial?: Record<string, any>;
  catchTutorial?: Record<string, unknown>;
}

const { LASER_CYLINDER, LASER_CYLINDER_ROLLER, LASER_CYLINDER_CATCH } = PROCESSING_MODE;

/** A rotary attachment with two ways to hold the piece shows as two modes. */
export function splitRotary(options: readonly ModeOption[], hasChuck: boolean): ModeOption[] {
  return options
    .flatMap((option): ModeOption[] => {
      if (!hasChuck || option.value !== LASER_CYLINDER) return [option];
      const roller = {
        value: LASER_CYLINDER_ROLLER,
        label: 'v2_1.rolleruse_rotary_attachment',
        image: 'CYLINDER_ROLLER',
        tutorial: merge({ contents: ['v2_4.want_perform_vector'] }, option.tutorial),
      };
      const chuck = {
        value: LASER_CYLINDER_CATCH,
        label: 'v2_1.chuckuse_rotary_attachment',
        image: 'CYLINDER_CHUCK',
        tutorial: { ...option.catchTutorial },
      };
      return [
        { ...option, ...roller },
        { ...option, ...chuck },
      ];
    })
    .map(option => ({ ...option, tutorial: merge({ contents: ['v2_4.look_usage_tips'] }, option.tutorial) }));
}

/** The card that stands for a mode and its rotary attachment. */
export function shownMode(mode: string | undefined, hasChuck: boolean, attachment?: string): string | undefined {
  if (!hasChuck || mode !== LASER_CYLINDER) return mode;
  return attachment === LASER_CYLINDER_TYPE.CATCH ? LASER_CYLINDER_CATCH : LASER_CYLINDER_ROLLER;
}

/** The mode that a card stands for, and the attachment that comes with it. */
export function chosenMode(card: string): { mode: string; rotaryAttachmentType?: string } {
  if (card === LASER_CYLINDER_ROLLER) return { mode: LASER_CYLINDER, rotaryAttachmentType: LASER_CYLINDER_TYPE.ROLLER };
  if (card === LASER_CYLINDER_CATCH) return { mode: LASER_CYLINDER, rotaryAttachmentType: LASER_CYLINDER_TYPE.CATCH };
  return { mode: card };
}
