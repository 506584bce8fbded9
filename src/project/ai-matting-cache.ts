/** How a bitmap was cut out: what it takes to go on with it. */
export interface MattingEntry<Params = Record<string, unknown>> {
  name: 'aiMatting';
  historyKey: string;
  params: Params;
}

/** The cut-outs of each bitmap in the order in which they were made. Undo brings their keys back. */
export class AiMattingCache<Params = Record<string, unknown>> {
  readonly #lists = new Map<string, MattingEntry<Params>[]>();

  /** After the entry of `previousKey`, which ends what followed it, unless it's the first. */
  newSetCache(id: string, entry: MattingEntry<Params>, historyKey: string, previousKey?: string): void {
    const list = this.#lists.get(id) ?? [];
    this.#lists.set(id, list);
    if (!list.length) {
      list.push(entry);
      return;
    }
    const place = list.findIndex(known => known.historyKey === (previousKey || historyKey));
    if (previousKey) {
      if (place < 0) return;
      if (place > 0) list.length = place + 1;
      list.push(entry);
    } else if (place < 0) list.push(entry);
    else list[place] = entry;
  }

  newGetCacheByHistoryKey(id: string, historyKey: string): MattingEntry<Params> | undefined {
    return this.#lists.get(id)?.find(entry => entry.historyKey === historyKey);
  }
}
