// For a host that a test starts with it: a file stays as it is while one beside it, named like it with ".held", is there.
import { existsSync } from 'node:fs';
import files from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';

const { rename } = files;
files.rename = (from, to) => (existsSync(`${to}.held`) ? new Promise(() => {}) : rename(from, to));
syncBuiltinESMExports();
