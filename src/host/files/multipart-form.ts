/** What is sent, piece by piece. */
export type Body = Iterable<Buffer> | AsyncIterable<Buffer>;

export interface FormPart {
  name: string;
  length: number;
  content: () => Body;
  filename?: string;
  type?: string;
}

const quote = (text: string) => text.replaceAll('"', '%22').replaceAll(/\r|\n/g, ' ');

/** A multipart form with its true length, streamed. */
export const formOf = (parts: FormPart[]) => {
  const boundary = `----loomwork${Math.random().toString(36).slice(2)}${Date.now().toString(36)}`;
  const heads = parts.map(({ name, filename, type }) => {
    const file = filename === undefined ? '' : `; filename="${quote(filename)}"`;
    const kind = type ? `Content-Type: ${type}\r\n` : '';
    return Buffer.from(`--${boundary}\r\nContent-Disposition: form-data; name="${quote(name)}"${file}\r\n${kind}\r\n`);
  });
  const end = Buffer.from(`--${boundary}--\r\n`);
  const length = parts.reduce((sum, part, index) => sum + heads[index].length + part.length + 2, end.length);
  const body = async function* () {
    for (const [index, part] of parts.entries()) {
      yield heads[index];
      yield* part.content();
      yield Buffer.from('\r\n');
    }
    yield end;
  };
  return {
    headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}`, 'Content-Length': length },
    body: body(),
  };
};
