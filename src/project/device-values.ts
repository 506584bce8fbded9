import { reactive } from 'vue';

type Values = Record<string, any>;

/** What forms show: the device values of the current canvas, and the parameters that the selected elements share. */
export const deviceValues: Values = reactive({});
export const elementValues: Values = reactive({});

/** Makes the target equal to the source without taking another object, which forms would not follow. */
export function assignValues(target: Values, source: Values): void {
  for (const key of Object.keys(target)) if (!Object.hasOwn(source, key)) delete target[key];
  Object.assign(target, source);
}
