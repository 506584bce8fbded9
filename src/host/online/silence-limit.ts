/** Acts when the other side has said nothing for so long, in milliseconds; 0 waits without limit. */
export class SilenceLimit {
  isExceeded = false;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly longest: number,
    private readonly onExceeded: () => void,
  ) {
    this.begin();
  }

  begin(): void {
    if (this.longest > 0) this.timer = setTimeout(() => this.exceed(), this.longest);
  }

  noteSign(): void {
    this.timer?.refresh();
  }

  end(): void {
    clearTimeout(this.timer);
  }

  private exceed(): void {
    this.isExceeded = true;
    this.onExceeded();
  }
}
