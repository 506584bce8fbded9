/** The path data of each path in an SVG document. */
export const pathsInDocument = (document: string): string[] =>
  [...document.matchAll(/<path\b[^>]*?\sd=(["'])([\s\S]*?)\1/g)].map(([, , d]) => d);
