import { EventEmitter } from 'eventemitter3';
import { pointAt, type GCodePath } from './gcode-path';

const INITIAL_STATE = 0;
const PAUSED_STATE = 1;

/** A place of the drawing; empty when the marker isn't to move. */
export type MarkerPoint = [x: number, y: number, z: number] | [];

interface PlayerEvents {
  progress: (state: { loaded: number; total: number }) => void;
  updatedPosition: (point: MarkerPoint) => void;
}

/** Plays the path of one file back by length: every move passes at the same pace. */
export class GCodeMotionPlayer extends EventEmitter<PlayerEvents> {
  state: typeof INITIAL_STATE | typeof PAUSED_STATE = INITIAL_STATE;
  readonly totalDistance: number;
  /** Length of the path that is drawn. */
  clipDistance: number;
  /** Millimetres of one advance, before the speed. */
  step = 1;
  speed = 1;
  /** Least time between two advances, in milliseconds. */
  updateInterval = Math.floor(1000 / 60);
  visible = true;
  private drawn = 0;
  private lastUpdateTime = 0;
  private frame?: number;

  constructor(readonly path: GCodePath) {
    super();
    this.totalDistance = this.clipDistance = path.totalDistance;
  }

  /** How far the playback has come. */
  get drawDistance(): number {
    return this.drawn;
  }
  set drawDistance(length: number) {
    this.drawn = length;
    this.emit('progress', { loaded: length, total: this.totalDistance });
  }

  get isFinished(): boolean {
    return this.drawn === this.totalDistance;
  }

  play(): void {
    if ((this.state === INITIAL_STATE || this.isFinished) && this.speed > 0) this.reset();
    this.stop();
    this.advance(0);
  }

  pause(): void {
    this.state = PAUSED_STATE;
    this.stop();
  }

  reset(): void {
    this.stop();
    this.state = INITIAL_STATE;
    this.drawDistance = 0;
  }

  goto(length: number): void {
    this.pause();
    this.drawDistance = length;
    this.updateDrawRange(length);
  }

  /** Draws all of it, with the marker, if it is here, at the beginning. */
  restart(hasMarker: boolean): void {
    this.drawn = this.clipDistance = this.totalDistance;
    this.pause();
    this.emit('updatedPosition', (hasMarker && pointAt(this.path, 0)) || []);
  }

  updateSpeedScale(factor: number): void {
    this.speed = factor;
  }

  getMarkPosition(): MarkerPoint {
    return pointAt(this.path, this.drawn === 0 ? 0 : this.clipDistance) ?? [];
  }

  dispose(): void {
    this.stop();
    this.removeAllListeners();
    this.state = INITIAL_STATE;
  }

  private stop(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame);
    this.frame = undefined;
  }

  private readonly advance = (time: number): void => {
    if (time - this.lastUpdateTime >= this.updateInterval) {
      if (this.isFinished) {
        this.frame = undefined;
        this.updateDrawRange(this.drawn);
        return;
      }
      this.lastUpdateTime = time;
      const length = Math.min(this.totalDistance, Math.max(0, this.drawn + this.step * this.speed));
      // Whoever hears of the progress may stop the playback.
      this.frame = requestAnimationFrame(this.advance);
      this.drawDistance = length;
      this.updateDrawRange(length);
      return;
    }
    this.frame = requestAnimationFrame(this.advance);
  };

  private updateDrawRange(length: number): void {
    this.clipDistance = length;
    this.emit('updatedPosition', this.getMarkPosition());
  }
}
