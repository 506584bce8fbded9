// The process of a drive that lies (`lying-drive.ts`): a file system in memory, which the kernel asks by way of
// /dev/fuse. When this process ends, whoever still waits for the drive gets an error.
import { execFileSync } from 'node:child_process';
import { openSync, read, writeSync } from 'node:fs';

const [folder] = process.argv.slice(2);
/** The system sends no question that is longer. */
const LONGEST = (1 << 17) + 4096;
const HEADER = 16;
/**
 * Linux's own error numbers; `answer` sends them negated, as the protocol wants.
 */
const [ENOENT, EIO, EBUSY, EEXIST, ENOTEMPTY, ENOSPC, EROFS, ENOSYS] = [2, 5, 16, 17, 39, 28, 30, 38];
/**
 * The upper bits tell the type and the lower nine the permissions. `listFolder` sends only the
 * type, `mode >> 12`: 4 for a folder, 8 for a file, 10 for a link.
 */
const [FOLDER, FILE, LINK] = [0o040755, 0o100644, 0o120777];

/** What the kernel asks, by the numbers of its protocol. */
const OPERATIONS = {
  1: 'find',
  2: 'forget',
  3: 'tellFacts',
  4: 'setFacts',
  5: 'readLink',
  6: 'makeLink',
  8: 'makeNode',
  9: 'makeFolder',
  10: 'removeFile',
  11: 'removeFolder',
  12: 'rename',
  14: 'openFile',
  15: 'read',
  16: 'write',
  17: 'tellRoom',
  18: 'closeFile',
  20: 'writeThrough',
  25: 'flush',
  26: 'greet',
  27: 'openFolder',
  28: 'listFolder',
  29: 'closeFolder',
  35: 'createFile',
  36: 'interrupt',
  42: 'forgetMany',
  43: 'reserveRoom',
  45: 'renameWithFlags',
};
const TAKE_ROOM = ['makeFolder', 'write', 'createFile', 'reserveRoom'];
const RENAMES = ['rename', 'renameWithFlags'];
const CHANGES = [...TAKE_ROOM, ...RENAMES, 'setFacts', 'makeLink', 'makeNode', 'removeFile', 'removeFolder'];
/** The system expects no answer to these. */
const UNANSWERED = ['forget', 'interrupt', 'forgetMany'];

/**
 * An answer that is an error: `answer` catches it and sends its number. Other exceptions are
 * thrown on, so a mistake in this file isn't passed off as a failing drive.
 */
class Refusal extends Error {
  constructor(number) {
    super(`error ${number}`);
    this.number = number;
  }
}

// ---- its files

const nodes = new Map();
/**
 * A BigInt, because node numbers are read from questions as 64-bit values and a Map doesn't take 1
 * and 1n for the same key.
 */
let lastNode = 0n;
/**
 * `content` may be longer than the file, so `size` alone says where the file ends. Nothing takes a
 * node out of `nodes`: a file removed while it is open still answers by its number.
 */
const add = mode => {
  const node = { id: ++lastNode, mode, time: Date.now(), content: Buffer.alloc(0), size: 0, names: new Map() };
  nodes.set(node.id, node);
  return node;
};
/**
 * Has to be the first node made, as the protocol fixes the number of the root at 1.
 */
const root = add(FOLDER);

/**
 * Lays out the protocol's 88 bytes of attributes. The time is split into seconds and nanoseconds:
 * 1500 ms become 1 and 500,000,000.
 */
const attributes = ({ id, mode, time, size }) => {
  const bytes = Buffer.alloc(88);
  bytes.writeBigUInt64LE(id, 0);
  bytes.writeBigUInt64LE(BigInt(size), 8);
  bytes.writeBigUInt64LE(BigInt(Math.ceil(size / 512)), 16);
  for (const at of [24, 32, 40]) bytes.writeBigUInt64LE(BigInt(Math.floor(time / 1000)), at);
  for (const at of [48, 52, 56]) bytes.writeUInt32LE((time % 1000) * 1e6, at);
  [mode, 1, process.getuid(), process.getgid(), 0, 4096].forEach((value, i) => bytes.writeUInt32LE(value, 60 + i * 4));
  return bytes;
};
/** Nothing is remembered by the system: it asks each time. */
const entry = node => {
  const bytes = Buffer.alloc(40);
  bytes.writeBigUInt64LE(node.id, 0);
  return Buffer.concat([bytes, attributes(node)]);
};
/**
 * The 16 bytes in front hold how long the attributes stay valid; zero makes the system ask again.
 */
const facts = node => Buffer.concat([Buffer.alloc(16), attributes(node)]);
/**
 * Names end in a zero byte, so the text behind the last one is no name; callers take just the
 * first one or two.
 */
const textsIn = bytes => bytes.toString().split('\0');
const find = (parent, name) => {
  const node = parent.names.get(name);
  if (!node) throw new Refusal(ENOENT);
  return node;
};
const make = (parent, name, mode) => {
  if (parent.names.has(name)) throw new Refusal(EEXIST);
  const node = add(mode);
  parent.names.set(name, node);
  return node;
};
const resize = (node, size) => {
  if (size > node.content.length) {
    // At least doubles, so that a file written piece by piece isn't copied for each piece: growing
    // from 4096 to 4097 bytes gives a buffer of 8192.
    const larger = Buffer.alloc(Math.max(size, node.content.length * 2));
    node.content.copy(larger);
    node.content = larger;
  }
  // Clears what is cut off. A file shortened from 10 bytes to 4 and lengthened again must read as
  // zeros from the fifth byte on.
  if (size < node.size) node.content.fill(0, size, node.size);
  node.size = size;
  node.time = Date.now();
};
/**
 * `start` is where the two names begin: behind the 8 bytes of the target folder's number, or
 * behind 16 when flags follow it.
 */
const move = (parent, body, start) => {
  const [from, to] = textsIn(body.subarray(start));
  const node = find(parent, from);
  const target = nodes.get(body.readBigUInt64LE(0));
  // Deleted before it is set: the other way round, a file renamed to its own name would vanish. A
  // node that already has the new name there is replaced.
  parent.names.delete(from);
  target.names.set(to, node);
};
/**
 * Where to start and how many bytes, which lie at the same place in the questions for reading,
 * writing and listing.
 */
const range = body => [Number(body.readBigUInt64LE(8)), body.readUInt32LE(16)];

/** Each operation on a node of the file system, with what the kernel has sent along. */
const answers = {
  find: (parent, body) => entry(find(parent, textsIn(body)[0])),
  tellFacts: facts,
  setFacts(node, body) {
    // A set of bits that says which fields count: 1 for the mode, 8 for the size. Other bits
    // change nothing, and the answer is still the node's attributes.
    const valid = body.readUInt32LE(0);
    if (valid & 1) node.mode = body.readUInt32LE(68);
    if (valid & 8) resize(node, Number(body.readBigUInt64LE(16)));
    return facts(node);
  },
  readLink: node => node.content,
  makeLink(parent, body) {
    const [name, target] = textsIn(body);
    const node = make(parent, name, LINK);
    node.content = Buffer.from(target);
    node.size = node.content.length;
    return entry(node);
  },
  makeFolder: (parent, body) => entry(make(parent, textsIn(body.subarray(8))[0], FOLDER)),
  removeFile(parent, body) {
    const [name] = textsIn(body);
    find(parent, name);
    parent.names.delete(name);
  },
  removeFolder(parent, body) {
    const [name] = textsIn(body);
    if (find(parent, name).names.size > 0) throw new Refusal(ENOTEMPTY);
    parent.names.delete(name);
  },
  rename: (parent, body) => move(parent, body, 8),
  // An empty handle will do, since later questions name the node itself.
  openFile: () => Buffer.alloc(16),
  read(node, body) {
    const [start, length] = range(body);
    // Ends at `size`, not at the end of the buffer. A start beyond the end gives no bytes, which
    // is how the reader learns that the file is over.
    return node.content.subarray(start, Math.min(start + length, node.size));
  },
  write(node, body) {
    const [start, length] = range(body);
    // Done before copying, as `copy` would silently drop what doesn't fit. A gap left before
    // `start` reads as zeros.
    if (start + length > node.size) resize(node, start + length);
    // The data follow the 40 bytes that describe the write.
    body.copy(node.content, start, 40, 40 + length);
    node.time = Date.now();
    const written = Buffer.alloc(8);
    written.writeUInt32LE(length);
    return written;
  },
  tellRoom() {
    const bytes = Buffer.alloc(80);
    // 2^20 blocks of 4096 bytes, so 4 GiB, with as many free; the figures stay the same whatever
    // is stored and whatever the mood.
    for (const at of [0, 8, 16, 24, 32]) bytes.writeBigUInt64LE(1n << 20n, at);
    for (const at of [40, 48]) bytes.writeUInt32LE(4096, at);
    bytes.writeUInt32LE(255, 44);
    return bytes;
  },
  closeFile: () => {},
  writeThrough: () => {},
  flush: () => {},
  // Agrees on version 7.31 of the protocol, returns the read-ahead that was offered and allows 64
  // KiB a write, which fits into `LONGEST`. The flags stay zero, so no optional feature is asked
  // for.
  greet(_, body) {
    const greeting = Buffer.alloc(64);
    greeting.writeUInt32LE(7, 0);
    greeting.writeUInt32LE(31, 4);
    greeting.writeUInt32LE(body.readUInt32LE(8), 8);
    greeting.writeUInt32LE(1 << 16, 20);
    return greeting;
  },
  openFolder: () => Buffer.alloc(16),
  listFolder(node, body) {
    const [start, length] = range(body);
    const entries = [];
    let size = 0;
    for (const [i, [name, { id, mode }]] of [...node.names].entries()) {
      // Each entry carries `i + 1` as the place to go on from, and the system sends that back as
      // `start`. An empty answer ends the list.
      if (i < start) continue;
      const text = Buffer.from(name);
      // Entries are padded to 8 bytes: a name of 5 bytes takes 24 + 5 = 29, so 32.
      const one = Buffer.alloc(Math.ceil((24 + text.length) / 8) * 8);
      one.writeBigUInt64LE(id, 0);
      one.writeBigUInt64LE(BigInt(i + 1), 8);
      one.writeUInt32LE(text.length, 16);
      one.writeUInt32LE(mode >> 12, 20);
      text.copy(one, 24);
      if ((size += one.length) > length) break;
      entries.push(one);
    }
    return Buffer.concat(entries);
  },
  closeFolder: () => {},
  createFile(parent, body) {
    const node = make(parent, textsIn(body.subarray(16))[0], FILE);
    // Creating also opens, so the answer is that of `find` followed by that of `openFile`.
    return Buffer.concat([entry(node), Buffer.alloc(16)]);
  },
  renameWithFlags: (parent, body) => move(parent, body, 16),
};

// ---- how it feels

/**
 * "well", "silent", "full", "read-only", "locked" (nothing gets another name), "away", or how many milliseconds it thinks
 * before each answer.
 */
let mood = 'well';
/**
 * Questions heard while silent, kept until `feel` sets another mood.
 */
let waiting = [];

/**
 * A mood that is a number matches none of these, so a slow drive still does what it is asked.
 */
const refuseByMood = operation => {
  if (mood === 'full' && TAKE_ROOM.includes(operation)) throw new Refusal(ENOSPC);
  if (mood === 'read-only' && CHANGES.includes(operation)) throw new Refusal(EROFS);
  if (mood === 'away') throw new Refusal(EIO);
  if (mood === 'locked' && RENAMES.includes(operation)) throw new Refusal(EBUSY);
};

const device = openSync('/dev/fuse', 'r+');
const operationOf = question => OPERATIONS[question.readUInt32LE(4)];

const answer = question => {
  const operation = operationOf(question);
  let content;
  let error = 0;
  try {
    refuseByMood(operation);
    if (!answers[operation]) throw new Refusal(ENOSYS);
    content = answers[operation](nodes.get(question.readBigUInt64LE(16)), question.subarray(40));
  } catch (refusal) {
    if (!(refusal instanceof Refusal)) throw refusal;
    error = refusal.number;
  }
  const head = Buffer.alloc(HEADER);
  // The length counts the header as well. Bytes 8 to 16 are the question's own number, by which
  // the system finds who is waiting.
  head.writeUInt32LE(HEADER + (content?.length ?? 0), 0);
  head.writeInt32LE(-error, 4);
  question.copy(head, 8, 8, 16);
  try {
    writeSync(device, content ? Buffer.concat([head, content]) : head);
  } catch (failure) {
    // Whoever has asked was killed meanwhile.
    if (failure.code !== 'ENOENT') throw failure;
  }
};

/**
 * A slow drive thinks about each question with a timer of its own, so several can be under way at
 * once.
 */
const hear = question => {
  if (UNANSWERED.includes(operationOf(question))) return;
  if (mood === 'silent') waiting.push(question);
  else if (typeof mood === 'number') setTimeout(hearAgain, mood, question);
  else answer(question);
};
/** One that falls silent while it thinks says nothing, either. */
const hearAgain = question => (mood === 'silent' ? waiting.push(question) : answer(question));

/**
 * Each read gets a new buffer, because questions that wait are views into theirs and would be
 * overwritten. An interrupted read, or a question withdrawn before it was read, is no reason to
 * stop; other errors end the process.
 */
const listen = () =>
  read(device, Buffer.alloc(LONGEST), 0, LONGEST, null, (error, length, bytes) => {
    if (error && error.code !== 'EINTR' && error.code !== 'ENOENT') process.exit();
    if (!error) hear(bytes.subarray(0, length));
    listen();
  });

// ---- what tests ask

const filesBelow = (node, path = '') =>
  [...node.names].flatMap(([name, child]) =>
    child.mode === FOLDER || child.names.size > 0
      ? filesBelow(child, `${path}${name}/`)
      : [[path + name, new Uint8Array(child.content.subarray(0, child.size))]],
  );

const requests = {
  feel(next) {
    mood = next;
    // The mood is set first, so what has waited is answered by the new one: a write held back
    // while silent fails for lack of room if the drive is now full. A number delays only later
    // questions.
    if (mood !== 'silent') waiting.splice(0).forEach(answer);
  },
  files: () => filesBelow(root),
  // Goes straight to memory, past the kernel and the mood, so files can be placed even on a drive
  // that is "full" or "away".
  put(files) {
    for (const [name, content] of files) {
      const node = root.names.get(name) ?? make(root, name, FILE);
      node.content = Buffer.from(content);
      node.size = node.content.length;
      node.time = Date.now();
    }
  },
};
process.on('message', ([id, name, value]) => process.send([id, requests[name](value)]));
process.on('disconnect', () => process.exit());

/**
 * Descriptor 3 is the device, the fourth entry of `stdio` below. `rootmode` is octal and says that
 * the root is a folder.
 */
const options = `fd=3,rootmode=40000,user_id=${process.getuid()},group_id=${process.getgid()},allow_other`;
// Blocks this process until `mount` is done. The kernel's greeting waits in the device meanwhile
// and is read by `listen`; only then is the parent told that the drive is there.
execFileSync('mount', ['-i', '-t', 'fuse', '-o', options, 'lying', folder], {
  stdio: ['ignore', 'inherit', 'inherit', device],
});
listen();
process.send([0]);
