/** Calls a function, if there is one; what goes wrong in it is only logged. */
export function safeCall<Args extends unknown[], Result>(
  fn: ((...args: Args) => Result) | null | undefined,
  ...args: Args
): Result | undefined {
  try {
    return fn?.(...args);
  } catch (error) {
    console.warn('ignore failed function call', error);
    return undefined;
  }
}

/** A console that marks its messages, or stays silent when logging is off. */
export function createScopedConsole(prefix: string, isEnabled?: () => boolean): Console {
  const enabled = !!safeCall(isEnabled);
  const scoped: Record<string, unknown> = {};
  for (const key of Object.keys(console) as (keyof Console)[]) {
    const member = console[key] as unknown;
    if (typeof member !== 'function') scoped[key] = member;
    else
      scoped[key] = enabled
        ? (...args: unknown[]) => member.call(console, `%c${prefix}`, 'font-weight: bold', ...args)
        : () => {};
  }
  return scoped as unknown as Console;
}
