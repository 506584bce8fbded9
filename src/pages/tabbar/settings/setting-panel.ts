import type { KvxFormEntry } from '@/ui';

/** One panel of the settings. */
export interface SettingPanel {
  label: string;
  formData: KvxFormEntry[];
  /** What a new value of an entry does, by the entry's id. */
  changes?: Record<string, (value: any) => unknown>;
}

/** Words of other languages need more room than the row's label has. */
const wrapped = { labelWrap: true };

/** A heading over the entries below it. */
export const heading = (id: string, label: string): KvxFormEntry => ({
  id,
  type: 'text',
  label,
  className: 'settings-heading',
});

/** A control at the end of a row that its label begins. */
export const row = (entry: KvxFormEntry): KvxFormEntry => ({
  ...entry,
  className: ['settings-row', entry.className],
  attrs: { ...wrapped, ...entry.attrs },
});

/** Several controls at the end of one row. */
export const rowOf = (id: string, label: string, children: KvxFormEntry[], more?: KvxFormEntry): KvxFormEntry => ({
  id,
  type: 'group',
  label,
  children,
  inline: true,
  ...wrapped,
  ...more,
  className: 'settings-row',
});

export const line = (id: string, text: string, more?: KvxFormEntry): KvxFormEntry => ({
  id,
  type: 'text',
  value: text,
  ...more,
  className: ['settings-line', more?.className],
});

export const button = (id: string, label: string, onClick: () => unknown, attrs: object = {}): KvxFormEntry => ({
  id,
  type: 'button',
  label,
  attrs: { onClick, ...attrs },
});
