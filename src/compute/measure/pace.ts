/** In seconds, at first; a long job has fewer marks. */
const STEP = 0.5;
const MOST = 128;

/** Machines tell how many lines of a job they have done, and lines may take any time: this tells how much that is. */
export class Pace {
  /** Lines and seconds, in turn. */
  private marks: number[] = [];
  private step = STEP;
  private next = STEP;

  note(lines: number, seconds: number): void {
    if (seconds < this.next) return;
    this.marks.push(lines, seconds);
    this.next = seconds + this.step;
    if (this.marks.length <= 2 * MOST) return;
    const { marks } = this;
    this.marks = [];
    this.next = this.step = (2 * seconds) / MOST;
    for (let at = 0; at < marks.length; at += 2) this.note(marks[at]!, marks[at + 1]!);
  }

  /** The last ones are those of the whole job. */
  until(lines: number, seconds: number): number[] {
    return [...this.marks, lines, seconds].map(value => Math.round(value * 100) / 100);
  }
}
