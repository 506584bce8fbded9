interface Timer {
  at: number;
  order: number;
  place: Place;
  run: () => void;
  every?: number;
  isOver?: boolean;
}

/** Where code runs: a computer, or the world outside. What it begins belongs to it, and ends with it. */
export class Place {
  /** How far its clock has fallen behind that of the world, since it stood still in sleep. */
  behind = 0;
  isAwake = true;
  hasEnded = false;

  constructor(readonly name: string) {}
}

const real = {
  setTimeout: globalThis.setTimeout,
  clearTimeout: globalThis.clearTimeout,
  setInterval: globalThis.setInterval,
  clearInterval: globalThis.clearInterval,
  setImmediate: globalThis.setImmediate,
  clearImmediate: globalThis.clearImmediate,
};
const [realNow, realDate] = [performance.now, Date.now];
const turn = () => new Promise<void>(done => void real.setImmediate(done));

/** Begins at some day, so that names with a time in them look as usual. */
const BEGIN = 1_900_000_000_000;

/**
 * Time that passes as fast as the work is done, and always in the same order. One thing happens after the other: each
 * timer runs, and all that it sets off, before the next one does.
 */
export class VirtualTime {
  now = 0;
  readonly world = new Place('world');
  place = this.world;
  private timers: Timer[] = [];
  private count = 0;

  install(): void {
    const set =
      (every: boolean) =>
      (run: (...args: unknown[]) => void, delay?: number, ...args: unknown[]) => {
        const length = Math.max(1, Math.floor(Number(delay)) || 1);
        const timer = this.add(() => run(...args), length, this.place, every ? length : undefined);
        const handle = {
          timer,
          ref: () => handle,
          unref: () => handle,
          hasRef: () => true,
          [Symbol.toPrimitive]: () => 0,
        };
        return handle;
      };
    const clear = (handle?: { timer?: Timer }) => {
      if (handle?.timer) handle.timer.isOver = true;
    };
    Object.assign(globalThis, {
      setTimeout: set(false),
      setInterval: set(true),
      setImmediate: (run: () => void) => set(false)(run, 0),
      clearTimeout: clear,
      clearInterval: clear,
      clearImmediate: clear,
    });
    performance.now = () => this.now - this.place.behind;
    Date.now = () => BEGIN + Math.floor(this.now);
  }

  uninstall(): void {
    Object.assign(globalThis, real);
    performance.now = realNow;
    Date.now = realDate;
  }

  private add(run: () => void, delay: number, place: Place, every?: number): Timer {
    const timer: Timer = { at: this.now + delay, order: this.count++, place, run, every };
    this.insert(timer);
    return timer;
  }

  private insert(timer: Timer): void {
    const { timers } = this;
    let [low, high] = [0, timers.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const other = timers[middle];
      // The next one stands last.
      if (other.at > timer.at || (other.at === timer.at && other.order > timer.order)) low = middle + 1;
      else high = middle;
    }
    timers.splice(low, 0, timer);
  }

  /** Runs something at a place after a while. */
  at(place: Place, delay: number, run: () => void): void {
    this.add(run, delay, place);
  }

  /** Does something at a place now, and all that it sets off. */
  async within<Result>(place: Place, run: () => Result): Promise<Result> {
    const before = this.place;
    this.place = place;
    try {
      const result = run();
      await turn();
      return result;
    } finally {
      this.place = before;
    }
  }

  async pass(length: number): Promise<void> {
    const end = this.now + length;
    for (let next = this.timers.at(-1); next && next.at <= end; next = this.timers.at(-1)) {
      this.timers.pop();
      if (next.isOver || next.place.hasEnded) continue;
      this.now = Math.max(this.now, next.at);
      const { place, every, run } = next;
      if (every) this.insert(Object.assign(next, { at: next.at + every, order: this.count++ }));
      this.place = place;
      run();
      await turn();
      this.place = this.world;
    }
    this.now = end;
  }

  /** Nothing runs there meanwhile. Some clocks stand still, others show afterwards how long it was. */
  sleep(place: Place, length: number, doesClockStand: boolean): void {
    const wake = this.now + length;
    place.isAwake = false;
    if (doesClockStand) place.behind += length;
    const own = this.timers.filter(timer => timer.place === place);
    this.timers = this.timers.filter(timer => timer.place !== place);
    for (const timer of own)
      this.insert(Object.assign(timer, { at: doesClockStand ? timer.at + length : Math.max(timer.at, wake) }));
    this.add(() => (place.isAwake = true), length - 0.001, this.world);
  }

  /** Whatever ran there is gone. */
  end(place: Place): void {
    place.hasEnded = true;
    this.timers = this.timers.filter(timer => timer.place !== place);
  }

  clear(): void {
    this.timers = [];
  }
}
