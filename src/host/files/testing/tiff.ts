/** An uncompressed TIFF of one colour; channels behind the third are of the given kinds (0 spot, 2 alpha). */
export const tiff = (width: number, height: number, colour: number[], kinds: number[], space = 2, bits = 8): Buffer => {
  const values = Array.from({ length: width * height }, () => colour).flat();
  const data = Buffer.from(bits === 8 ? values : values.flatMap(value => [value, value]));
  const short = (...values: number[]) => ({ type: 3, size: 2, values });
  const long = (...values: number[]) => ({ type: 4, size: 4, values });
  const count = colour.length;
  const tags = Object.entries({
    256: short(width),
    257: short(height),
    258: short(...colour.map(() => bits)),
    259: short(1),
    262: short(space),
    273: long(8),
    277: short(count),
    278: short(height),
    279: long(data.length),
    338: short(...kinds),
  });
  const directory = Buffer.alloc(2 + tags.length * 12 + 4);
  const start = 8 + data.length + (data.length % 2);
  const behind: Buffer[] = [];
  let next = start + directory.length;
  directory.writeUInt16LE(tags.length);
  tags.forEach(([tag, { type, size, values }], index) => {
    const place = 2 + index * 12;
    const bytes = Buffer.alloc(Math.max(4, values.length * size));
    values.forEach((value, at) => bytes.writeUIntLE(value, at * size, size));
    directory.writeUInt16LE(Number(tag), place);
    directory.writeUInt16LE(type, place + 2);
    directory.writeUInt32LE(values.length, place + 4);
    if (bytes.length === 4) return void bytes.copy(directory, place + 8);
    directory.writeUInt32LE(next, place + 8);
    behind.push(bytes);
    next += bytes.length;
  });
  const head = Buffer.from('II*\0\0\0\0\0', 'latin1');
  head.writeUInt32LE(start, 4);
  return Buffer.concat([head, data, Buffer.alloc(data.length % 2), directory, ...behind]);
};
