const SLICE = 1024 * 1024 * 2;
/** Texts of this size are gone as soon as they are read; larger ones would pile up. */
const PIECE = 32 * 1024;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Reads a text line by line while it arrives. */
export class GCodeLineReader {
  /** Takes an address or a file; settles when the last line has been given. */
  async read(source: string | File, onLine: (text: string, index: number) => void): Promise<void> {
    let carry = '';
    let index = 0;
    const take = (text: string) => {
      const all = carry + text;
      let start = 0;
      for (let end = all.indexOf('\n'); end >= 0; end = all.indexOf('\n', start)) {
        onLine(all.slice(start, end), index++);
        start = end + 1;
      }
      carry = all.slice(start);
    };
    if (typeof source === 'string') await this.readAddress(source, take);
    else if (source instanceof File) await this.readFile(source, take);
    else throw new Error('file is not a File or a string.');
    if (carry) onLine(carry, index);
  }

  private async readAddress(url: string, take: (text: string) => void): Promise<void> {
    const response = await fetch(url, { cache: 'no-store' }).catch((error: unknown) => {
      throw new Error(`Network error: ${messageOf(error)}`);
    });
    // An error page is no G-code.
    if (!response.ok) throw new Error(`Network error: ${response.status}`);
    if (!response.body) throw new Error('Response body reader is not defined.');
    const reader = response.body.getReader();
    const decoder = new TextDecoder();
    try {
      for (;;) {
        const { done, value } = await reader.read();
        if (done) break;
        for (let start = 0; start < value.length; start += PIECE) {
          take(decoder.decode(value.subarray(start, start + PIECE), { stream: true }));
        }
      }
      take(decoder.decode());
    } catch (error) {
      throw new Error(`Read error: ${messageOf(error)}`);
    }
  }

  private async readFile(file: File, take: (text: string) => void): Promise<void> {
    const decoder = new TextDecoder();
    for (let start = 0; start < file.size; start += SLICE) {
      take(decoder.decode(await file.slice(start, start + SLICE).arrayBuffer(), { stream: true }));
    }
    take(decoder.decode());
  }
}
