// Finds what only one system has in files of the host that never ask which one this is: Loomwork runs on Windows and macOS
// as well, and its tests on Linux.
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const rooms = ['src/host', 'src/compute', 'scripts'];
const asks = /process\.platform|process\.getuid/;
const kinds = [
  [/\/proc\//, 'Only Linux has "/proc".'],
  [/'SIG(?!INT'|TERM'|KILL'|HUP'|BREAK')[A-Z\d]+'/, 'Windows knows no such signal.'],
  [/\b(?:spawn|spawnSync|execFile|execFileSync)\('(?:npm|npx|yarn|pnpm)'/, 'Windows starts this only with a shell.'],
  [
    /\b\w*(?:path|file|folder|directory)\.(?:startsWith|endsWith|includes|split|indexOf|lastIndexOf)\((?:['"][^'"]*\/|`[^`]*\/)/i,
    'Paths of Windows have "\\".',
  ],
];

/** True when there is nothing. */
export const findOneSystem = () => {
  const found = rooms.flatMap(room =>
    readdirSync(room, { recursive: true })
      .map(name => name.replaceAll(sep, '/'))
      .filter(name => /(?<!\.test)\.(?:ts|mjs)$/.test(name) && !name.includes('testing/'))
      .flatMap(name => {
        const text = readFileSync(join(room, name), 'utf8');
        if (asks.test(text)) return [];
        return text.split('\n').flatMap((line, index) => {
          const isComment = /^\s*(?:\/\/|\/?\*)/.test(line);
          const reason = !isComment && kinds.find(([pattern]) => pattern.test(line))?.[1];
          return reason ? `${room}/${name}:${index + 1}: ${reason} Ask process.platform, or do it otherwise.` : [];
        });
      }),
  );
  for (const line of found) console.error(line);
  return found.length === 0;
};
