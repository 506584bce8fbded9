import { computed, shallowReactive } from 'vue';

const failures = shallowReactive(new Map<string, unknown>());

/** Why the project's copy can't be kept up to date at the moment; nothing while it can. */
export const copyFailure = computed<unknown>(() => failures.values().next().value);

/** Each part of the work says how its latest try went. */
export function noteCopyTry(part: string, failure?: unknown): void {
  if (failure === undefined) failures.delete(part);
  else failures.set(part, failure);
}
