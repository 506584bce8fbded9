import { t } from '@/texts';
import type { FormRules } from '@/ui';

/** Rules that extensions name. */
export const baseRules: FormRules = {
  catchMode: [
    {
      required: true,
      type: 'number',
      field: 'diameter',
      message: 'v2_4.catch_mode_error',
      validator: (_rule, value) => Number(value) > 0 || new Error(t('v2_4.please_input_diameter')),
    },
  ],
  curve: [{ required: true, message: 'v2_4.catch_mode_error' }],
  focalLength: [{ required: true, message: 'v2_4.measurement_manual_measurement_2' }],
};
