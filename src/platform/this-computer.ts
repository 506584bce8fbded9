const KEY = 'computerId';

/** Tells this computer from others that have the same project. */
export function thisComputer(): string {
  const known = localStorage.getItem(KEY);
  if (known) return known;
  const id = crypto.randomUUID();
  localStorage.setItem(KEY, id);
  return id;
}
