/** Tries at one thing, of which only the last one counts: what was begun before has nothing more to say. */
export class Attempts {
  private last = 0;

  /** Gives the function that tells whether this one still counts. */
  begin(): () => boolean {
    const own = ++this.last;
    return () => own === this.last;
  }

  /** None of those that were begun counts any more. */
  leave(): void {
    this.last++;
  }
}
