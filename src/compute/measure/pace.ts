/** In seconds, at first; a long job has fewer marks. */
const STEP = 0.25;
const MOST = 256;

/** Machines tell how many lines of a job they have done, and lines may take any time: this tells how much that is. */
export class Pace {
  /** Lines and seconds, in turn. */
  private marks: number[] = [];
  private step = STEP;
  private next = STEP;
  private lines = 0;
  private seconds = 0;

  note(lines: number, seconds: number): void {
    const { marks, step } = this;
    if (seconds >= this.next) {
      // A line that takes long begins here.
      if (seconds - this.seconds > step / 2 && marks.at(-2) !== this.lines) marks.push(this.lines, this.seconds);
      marks.push(lines, seconds);
      this.next = seconds + step;
    }
    [this.lines, this.seconds] = [lines, seconds];
    if (marks.length > MOST) this.thin();
  }

  private thin(): void {
    const { marks } = this;
    this.marks = [];
    this.next = this.step *= 2;
    this.lines = this.seconds = 0;
    for (let at = 0; at < marks.length; at += 2) this.note(marks[at], marks[at + 1]);
  }

  /** The last ones are those of the whole job. */
  until(lines: number, seconds: number): number[] {
    return [...this.marks, lines, seconds].map(value => Math.round(value * 100) / 100);
  }
}
