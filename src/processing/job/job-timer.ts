import { reactive } from 'vue';

const TICK = 1000;
/** The machine's own count holds so long, unless the next one comes. */
const HOLDS = 3000;

/** Counts a job's time up, or down from its estimate. Late ticks lose nothing: each measures the time since the last. */
export class JobTimer {
  /** In milliseconds; below zero when a job takes longer than estimated. */
  value = 0;
  isRunning = false;
  isCountdown = false;
  private lastTick = 0;
  private heldUntil = 0;
  private saved: number | null = null;
  private interval: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly onChange?: (value: number) => void) {}

  start(): void {
    this.isCountdown = false;
    this.startTiming();
  }

  startTiming(): void {
    if (!this.isRunning) {
      this.lastTick = performance.now();
      if (this.saved !== null) this.value = this.saved;
      this.saved = null;
    }
    this.isRunning = true;
    clearInterval(this.interval);
    this.interval = setInterval(() => this.tick(), TICK);
  }

  pause(): void {
    if (this.isRunning) {
      this.tick();
      this.saved = this.value;
    }
    this.stop();
  }

  reset(): void {
    this.stop();
    this.isCountdown = false;
    this.lastTick = this.heldUntil = this.value = 0;
    this.saved = null;
  }

  /** Nobody hears of it again. */
  stop(): void {
    this.isRunning = false;
    clearInterval(this.interval);
  }

  /** The machine may have told before how long it has been at work. */
  setCountdownTime(seconds: number): void {
    if (this.isCountdown) return;
    this.isCountdown = true;
    this.value = seconds * 1000 - this.value;
    this.saved = null;
  }

  startCountdown(seconds: number): void {
    this.setCountdownTime(seconds);
    this.startTiming();
  }

  /** Takes over the machine's own count. */
  setStart(totalSeconds: number, elapsedSeconds: number): void {
    if (elapsedSeconds <= 0 || (this.isCountdown && totalSeconds <= 0)) return;
    this.value = (this.isCountdown ? totalSeconds - elapsedSeconds : elapsedSeconds) * 1000;
    this.saved = null;
    this.lastTick = performance.now();
    this.heldUntil = this.lastTick + HOLDS;
  }

  private tick(): void {
    const now = performance.now();
    if (now < this.heldUntil) return this.onChange?.(this.value);
    const passed = Math.round(now - this.lastTick);
    this.lastTick = now;
    if (passed === 0) return;
    this.value += this.isCountdown ? -passed : passed;
    this.onChange?.(this.value);
  }
}

/** A timer whose value can be watched. */
export const useTimer = (onChange?: (value: number) => void): JobTimer => reactive(new JobTimer(onChange)) as JobTimer;
