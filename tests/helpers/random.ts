/** Numbers that look random, and are the same for the same seed. */
export class Random {
  #state: number;

  constructor(readonly seed: number) {
    this.#state = seed | 0;
  }

  /** From 0 to below 1. */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  between(from: number, to: number): number {
    return from + this.next() * (to - from);
  }

  /** A whole number from 0 to below the limit. */
  below(limit: number): number {
    return Math.floor(this.next() * limit);
  }

  chance(likelihood = 0.5): boolean {
    return this.next() < likelihood;
  }

  pick<T>(list: readonly T[]): T {
    return list[this.below(list.length)]!;
  }
}

/** The time that a test with random rounds may take: `--testTimeout` doesn't reach one that names its own. */
export const limitOf = (usual = 180_000): number => (process.env.ROUNDS ? 0 : usual);

export interface RandomRounds {
  seed?: number;
  rounds: number;
}

/**
 * Runs a test with random cases, each round with a seed of its own. More can be tried from outside, with
 * `SEED=7 ROUNDS=1000 npx vitest run --testTimeout=0 FILE`; a failure names the seed that shows it again.
 */
export async function inRandomRounds(
  { seed = 1, rounds }: RandomRounds,
  run: (random: Random, round: number) => unknown,
): Promise<void> {
  const first = Number(process.env.SEED ?? seed);
  const count = Number(process.env.ROUNDS ?? rounds);
  for (let round = 0; round < count; round++) {
    const random = new Random(first + round);
    try {
      await run(random, round);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      throw new Error(`SEED=${random.seed} ROUNDS=1 shows it again: ${reason}`, { cause: error });
    }
  }
}
