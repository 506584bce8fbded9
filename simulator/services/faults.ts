/**
 * What can go wrong with a family of services: its answers come late, with a server's error, never ("stalled"), as half a
 * text; the work is done and the answer lost; the login counts as run out. What `full` (no space left) and `changed`
 * (somebody else has saved meanwhile) mean, the family says itself.
 */
const FAULTS = ['slow', 'failing', 'stalled', 'damaged', 'lost', 'expired', 'full', 'changed'] as const;
export type FaultName = (typeof FAULTS)[number];

export interface Fault {
  /** A family, or `all`. */
  family: string;
  name: FaultName;
  /** Befalls only requests whose path ends so. */
  path?: string;
  /** One request in so many; each by default. */
  every?: number;
  /** Ends after so many. */
  times?: number;
  /** Milliseconds by which slow answers come late. */
  delay?: number;
}

/** Reads "cloud:lost:5": one request in five to the family `cloud`. */
export function readFault(text: string): Fault {
  const [family = '', name = '', every = '1'] = text.split(':');
  return checkFault({ family, name: name as FaultName, every: Number(every) });
}

export function checkFault(fault: Fault): Fault {
  if (!fault.family || !FAULTS.includes(fault.name)) throw new Error(`A fault reads FAMILY:${FAULTS.join('|')}[:N].`);
  return fault;
}

export class ServiceFaults {
  #list: (Fault & { asked: number; left: number })[] = [];

  get list(): Fault[] {
    return this.#list.map(({ asked: _, left: __, ...fault }) => fault);
  }

  add(fault: Fault): void {
    this.#list.push({ ...checkFault(fault), asked: 0, left: fault.times ?? Infinity });
  }

  clear(family?: string): void {
    this.#list = family ? this.#list.filter(fault => fault.family !== family) : [];
  }

  /** What befalls the next request to a family. */
  next(family: string | undefined, path: string): Map<FaultName, Fault> {
    const found = new Map<FaultName, Fault>();
    for (const fault of this.#list) {
      if ((fault.family !== family && fault.family !== 'all') || fault.left <= 0) continue;
      if (!path.endsWith(fault.path ?? '')) continue;
      if (++fault.asked % (fault.every || 1) !== 0) continue;
      fault.left--;
      found.set(fault.name, fault);
    }
    return found;
  }
}
