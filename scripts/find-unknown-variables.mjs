// Finds CSS variables that are used and defined nowhere: the browser takes none for them, and says nothing.
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const rooms = ['src', 'extensions'];
const uses = /var\((--[\w-]*\w)[,)]/g;
const definitions = /(--[\w-]+)['"`]?\]?\s*:|setProperty\(\s*['"`](--[\w-]+)/g;

/** True when there is none. */
export const findUnknownVariables = () => {
  const files = rooms
    .flatMap(room => readdirSync(room, { recursive: true }).map(name => join(room, name).replaceAll(sep, '/')))
    .filter(name => /(?<!\.test)\.(?:vue|css|ts)$/.test(name))
    .map(name => ({ name, text: readFileSync(name, 'utf8') }));
  const known = new Set(files.flatMap(({ text }) => [...text.matchAll(definitions)].map(([, a, b]) => a ?? b)));
  const found = files.flatMap(({ name, text }) =>
    text
      .split('\n')
      .flatMap((line, index) =>
        [...line.matchAll(uses)]
          .filter(([, variable]) => !known.has(variable))
          .map(([, variable]) => `${name}:${index + 1}: Nothing defines ${variable}. See src/ui/tokens.css.`),
      ),
  );
  for (const line of found) console.error(line);
  return found.length === 0;
};
