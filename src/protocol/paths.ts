/** File paths as text, by the rules of the system that the host runs on. */
export interface PathRules {
  basename(path: string, suffix?: string): string;
  extname(path: string): string;
  dirname(path: string): string;
  join(...parts: string[]): string;
  /** Joins like `join`, but refuses a path that would leave the folder. */
  resolveBelow(folder: string, relative: string): string;
}

/** Whoever names a file must not say with that where it lies: the name as one that all systems take. */
export const toPlainName = (name: string): string => name.replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, '_');

export const createPathRules = (windows: boolean): PathRules => {
  const separator = windows ? '\\' : '/';
  const separators = windows ? /[\\/]+/ : /\/+/;
  const endingSeparators = windows ? /[\\/]+$/ : /\/+$/;

  /** The part that ".." can't climb over: "/", "C:\", "C:" or "\\server\share\". */
  const splitRoot = (path: string): [root: string, rest: string] => {
    const pattern = windows ? /^(?:[\\/]{2}[^\\/]+[\\/]+[^\\/]+(?:[\\/]+|$)|[a-z]:[\\/]*|[\\/]+)/i : /^\/+/;
    const found = pattern.exec(path)?.[0] ?? '';
    if (!windows) return [found && '/', path.slice(found.length)];
    const share = /^[\\/]{2}([^\\/]+)[\\/]+([^\\/]+)/.exec(found);
    if (share) return [`\\\\${share[1]}\\${share[2]}\\`, path.slice(found.length)];
    const drive = /^[a-z]:/i.exec(found)?.[0] ?? '';
    return [drive + (found.length > drive.length ? '\\' : ''), path.slice(found.length)];
  };

  const isAbsoluteRoot = (root: string) => root.endsWith(separator);

  const normalize = (path: string): string => {
    const [root, rest] = splitRoot(path);
    const names: string[] = [];
    for (const name of rest.split(separators)) {
      if (name === '' || name === '.') continue;
      if (name !== '..') names.push(name);
      else if (names.length > 0 && names.at(-1) !== '..') names.pop();
      else if (!isAbsoluteRoot(root)) names.push(name);
    }
    const body = names.join(separator);
    const trailing = body && separators.test(rest.at(-1) ?? '') ? separator : '';
    return root + body + trailing || '.';
  };

  const join = (...parts: string[]): string => {
    const filled = parts.filter(part => part !== '');
    if (filled.length === 0) return '.';
    const joined = filled.join(separator);
    // Two separators that only meet by joining don't name a network share.
    const meantAsShare = !windows || /^[\\/]{2}[^\\/]/.test(filled[0]);
    return normalize(meantAsShare ? joined : joined.replace(/^[\\/]{2,}/, '\\'));
  };

  const withoutTrailing = (path: string) => {
    const [root, rest] = splitRoot(path);
    return { root, names: rest.replace(endingSeparators, '') };
  };

  const basename = (path: string, suffix = ''): string => {
    const name = withoutTrailing(path).names.split(separators).at(-1)!;
    return suffix && name !== suffix && name.endsWith(suffix) ? name.slice(0, -suffix.length) : name;
  };

  return {
    basename,
    join,
    extname: path => {
      const name = basename(path);
      const dot = name.lastIndexOf('.');
      return dot > 0 && name !== '..' ? name.slice(dot) : '';
    },
    dirname: path => {
      const { root, names } = withoutTrailing(path);
      const end = Math.max(names.lastIndexOf('/'), windows ? names.lastIndexOf('\\') : -1);
      return root + (end < 0 ? '' : names.slice(0, end).replace(endingSeparators, '')) || '.';
    },
    resolveBelow: (folder, relative) => {
      const root = normalize(folder);
      const path = join(root, relative);
      const inside = root.endsWith(separator) ? root : root + separator;
      const same = (text: string) => (windows ? text.toLowerCase() : text);
      if (path !== root && !same(path).startsWith(same(inside))) {
        throw new Error(`The path "${relative}" leaves its folder.`);
      }
      return path;
    },
  };
};
