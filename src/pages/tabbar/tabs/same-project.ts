const webAddress = (text: string): URL | undefined =>
  /^https?:\/\//i.test(text) && URL.canParse(text) ? new URL(text) : undefined;

/** Whether two addresses name one project. The query and the fragment of a web address don't count. */
export function isSameProject(a: string | undefined, b: string | undefined): boolean {
  if (!a || !b) return false;
  if (a === b) return true;
  const [first, second] = [webAddress(a), webAddress(b)];
  return Boolean(
    first && second && first.origin === second.origin && trimSlash(first.pathname) === trimSlash(second.pathname),
  );
}

const trimSlash = (path: string) => path.replace(/\/$/, '');
