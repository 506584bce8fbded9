const KEY = 'macAddress';

/** Made once for each installation; machines know the application by it. */
export const installationId = (): string => {
  const known = localStorage.getItem(KEY);
  if (known) return known;
  const id = crypto.randomUUID();
  localStorage.setItem(KEY, id);
  return id;
};
