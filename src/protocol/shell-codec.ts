/**
 * Carries between host and pages what structured clone carries: one JSON text, with binary data behind it as it is.
 * A value that JSON can't hold becomes `{"$": [kind, …]}`.
 */

declare class TextEncoder {
  encode(text: string): Uint8Array<ArrayBuffer>;
}
declare class TextDecoder {
  decode(bytes: Uint8Array): string;
}

/**
 * The names travel in the message: `encode` writes one and `decode` looks its constructor up here,
 * so both ends need the same entries.
 */
const views = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};
type ViewName = keyof typeof views;

const errors: Record<string, ErrorConstructor> = {
  Error,
  EvalError,
  RangeError,
  ReferenceError,
  SyntaxError,
  TypeError,
  URIError,
};

const tag = (...content: unknown[]) => ({ $: content });

/**
 * "[object Float64Array]" is cut to "Float64Array". Going by this tag, a subclass of a typed array
 * is sent as the built-in kind it extends. A view of a kind not listed goes as its bare bytes.
 */
const viewName = (value: ArrayBufferView): ViewName => {
  const name = Object.prototype.toString.call(value).slice(8, -1);
  return name in views ? (name as ViewName) : 'Uint8Array';
};

export const encode = (value: unknown): Uint8Array<ArrayBuffer> => {
  const blobs: Uint8Array[] = [];
  const parents = new Set<object>();

  // `push` returns the new length, so one less is the index of the blob just added; the tag in the
  // JSON text refers to it.
  const addBlob = (bytes: Uint8Array) => blobs.push(bytes) - 1;

  const packObject = (value: object): unknown => {
    if (ArrayBuffer.isView(value))
      return tag('view', viewName(value), addBlob(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)));
    if (value instanceof ArrayBuffer) return tag('buffer', addBlob(new Uint8Array(value)));
    if (value instanceof Date) return tag('date', value.getTime());
    if (value instanceof RegExp) return tag('regexp', value.source, value.flags);
    // `parents` holds only the objects that enclose the current one, since each is taken out again
    // once packed. An object that occurs twice side by side is therefore allowed and arrives as
    // two separate copies.
    if (parents.has(value)) throw new TypeError('A value that contains itself can’t be sent.');
    parents.add(value);
    const packed = packMembers(value);
    parents.delete(value);
    return packed;
  };

  const packMembers = (value: object): unknown => {
    // `Array.from` also visits the holes of a sparse array, which `map` would skip; they are sent
    // as undefined.
    if (Array.isArray(value)) return Array.from(value, pack);
    const packPair = ([key, entry]: [unknown, unknown]) => [pack(key), pack(entry)];
    if (value instanceof Map) return tag('map', [...value].map(packPair));
    if (value instanceof Set) return tag('set', [...value].map(pack));
    // The spread takes own enumerable fields such as `code`. The stack isn't among them in V8, so
    // the receiver's error has a stack of its own.
    if (value instanceof Error) return tag('error', value.name, value.message, pack({ ...value }));
    const fields: Record<string, unknown> = {};
    for (const key of Object.keys(value)) {
      const field = pack((value as Record<string, unknown>)[key]);
      // A plain assignment to this key would set the prototype of `fields` instead of adding a
      // field.
      if (key === '__proto__') Object.defineProperty(fields, key, { value: field, enumerable: true });
      else fields[key] = field;
    }
    // An object with a `$` field of its own is wrapped, or `decode` could read it as a tag: `{$:
    // ['map']}` goes out as `{"$":["object",{"$":["map"]}]}`.
    return '$' in fields ? tag('object', fields) : fields;
  };

  const pack = (value: unknown): unknown => {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value;
      case 'number':
        // JSON would turn NaN and the infinities into null and -0 into 0. String(-0) is '0' as
        // well, hence the spelled-out '-0'.
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : tag('number', Object.is(value, -0) ? '-0' : String(value));
      case 'undefined':
        return tag('undefined');
      case 'bigint':
        return tag('bigint', String(value));
      case 'object':
        return value === null ? null : packObject(value);
      default:
        throw new TypeError(`A ${typeof value} can’t be sent.`);
    }
  };

  // Has to run before the head is built, because packing is what fills `blobs`.
  const packed = pack(value);
  const head = new TextEncoder().encode(JSON.stringify([packed, blobs.map(blob => blob.length)]));
  // Layout: four bytes with the head's length, lowest byte first, then the head, then the blobs
  // without gaps. For a Uint8Array of 2 and 3 the head is `[{"$":["view","Uint8Array",0]},[2]]`,
  // 35 bytes, so the message has 4 + 35 + 2 = 41 and the blob starts at 39.
  const message = new Uint8Array(blobs.reduce((size, blob) => size + blob.length, 4 + head.length));
  new DataView(message.buffer).setUint32(0, head.length, true);
  message.set(head, 4);
  let offset = 4 + head.length;
  for (const blob of blobs) {
    message.set(blob, offset);
    offset += blob.length;
  }
  return message;
};

export const decode = (message: Uint8Array): unknown => {
  // The message may itself be part of a larger buffer, so its own offset counts.
  const headLength = new DataView(message.buffer, message.byteOffset, 4).getUint32(0, true);
  const [packed, lengths] = JSON.parse(new TextDecoder().decode(message.subarray(4, 4 + headLength))) as [
    unknown,
    number[],
  ];
  let offset = 4 + headLength;
  const buffers = lengths.map(length => {
    // Each blob is copied into a buffer of its own. Blobs start at any offset, while a
    // Float64Array, for one, can only be laid over a buffer at multiples of 8.
    const buffer = new ArrayBuffer(length);
    new Uint8Array(buffer).set(message.subarray(offset, (offset += length)));
    return buffer;
  });

  const unpackFields = (fields: Record<string, unknown>) => {
    for (const key of Object.keys(fields)) {
      const field = fields[key];
      // Overwrites fields that exist already. JSON.parse has made even `__proto__` an own field,
      // so this assignment replaces its value and leaves the prototype alone.
      if (typeof field === 'object' && field !== null) fields[key] = unpack(field);
    }
    return fields;
  };

  const unpackTag = ([kind, first, second, third]: unknown[]): unknown => {
    switch (kind) {
      case 'view': {
        const buffer = buffers[second as number];
        const View = views[first as ViewName] as new (buffer: ArrayBuffer) => ArrayBufferView;
        return new View(buffer);
      }
      case 'buffer':
        return buffers[first as number];
      case 'date':
        // An invalid date has the time NaN, which JSON has written as null.
        return new Date(first === null ? NaN : (first as number));
      case 'regexp':
        return new RegExp(first as string, second as string);
      case 'map':
        return new Map((first as [unknown, unknown][]).map(([key, entry]) => [unpack(key), unpack(entry)]));
      case 'set':
        return new Set((first as unknown[]).map(unpack));
      case 'error': {
        // A name without a constructor here, such as 'AbortError', gives a plain Error that then
        // gets this name.
        const error = new (errors[first as string] ?? Error)(second as string);
        if (error.name !== first) error.name = first as string;
        return Object.assign(error, unpack(third));
      }
      case 'object':
        // Goes to the fields directly; `unpack` would take the object's own `$` array for a tag.
        return unpackFields(first as Record<string, unknown>);
      case 'number':
        return Number(first);
      case 'bigint':
        return BigInt(first as string);
      // The 'undefined' tag ends up here, as does a kind that isn't known.
      default:
        return undefined;
    }
  };

  const unpack = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) {
      for (let index = 0; index < value.length; index++) value[index] = unpack(value[index]);
      return value;
    }
    const fields = value as Record<string, unknown>;
    // Only an array under `$` marks a tag, which is what `tag` produces.
    return Array.isArray(fields.$) ? unpackTag(fields.$) : unpackFields(fields);
  };

  return unpack(packed);
};
