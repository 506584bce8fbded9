/*
 * Lets several players act as one: their lengths are summed, and each report of a player is
 * shifted by the shown lengths before it and passed on as progress of the whole. When the current
 * player reaches its end, the next shown one takes over. Players are added first, then init
 * subscribes to them. Showing other tasks adds their lengths to the total, so reset has to come
 * before it.
 */
import { EventEmitter } from 'eventemitter3';
import type { GCodeMotionPlayer, MarkerPoint } from './gcode-motion-player';
import type { Progress } from './path-picture';

interface ListEvents {
  progress: (state: { loaded: number; total: number }) => void;
  updatedPosition: (point: MarkerPoint) => void;
}

/** Chains the files of a job into one timeline, in millimetres of path. It can leave some out. */
export class GCodeMotionList extends EventEmitter<ListEvents> {
  readonly list: GCodeMotionPlayer[] = [];
  /** Of the shown tasks. */
  totalDistance = 0;
  /**
   * Counts hidden tasks too, and equals the list's length once the last shown task has ended, so
   * reads have to allow for no player there.
   */
  currentMotionIndex = 0;
  currentPosition = 0;
  /** Whether the next task begins by itself. */
  isPlaying = false;
  private speed = 1;
  /**
   * True while goto moves the players, so that listeners get one report at the end.
   */
  private isMoving = false;

  add(player: GCodeMotionPlayer): void {
    player.updateSpeedScale(this.speed);
    this.totalDistance += player.totalDistance;
    player.on('updatedPosition', point => player.visible && this.emit('updatedPosition', point));
    this.list.push(player);
  }

  /** Called once, when all players are there. */
  init(): void {
    this.list.forEach((player, index) =>
      player.on('progress', ({ loaded, total }) => {
        if (!player.visible) return;
        // An empty task reports 0 of 0 as soon as it is played, so it hands over to the next one
        // at once.
        if (loaded === total && index === this.currentMotionIndex) {
          const next = this.list.findIndex((other, place) => place > index && other.visible);
          this.currentMotionIndex = next < 0 ? this.list.length : next;
          if (this.isPlaying) this.list[this.currentMotionIndex]?.play();
        }
        this.currentPosition = loaded + this.startOf(index);
        if (!this.isMoving) this.tellProgress();
      }),
    );
  }

  goto(position: number): void {
    this.currentPosition = position;
    // A place on a border belongs to the earlier task: with lengths 10 and 20, 10 is the end of
    // the first, 15 lies 5 into the second.
    const isHere = (player: GCodeMotionPlayer, index: number) =>
      player.visible && this.startOf(index) + player.totalDistance >= position;
    const found = this.list.findIndex(isHere);
    const current = found < 0 ? this.list.findLastIndex(({ visible }) => visible) : found;
    if (current < 0) return;
    this.currentMotionIndex = current;
    // On the way each player reports a place of its own.
    this.isMoving = true;
    // Earlier tasks are drawn whole, later ones not at all.
    this.list.forEach((player, index) => index !== current && player.goto(index < current ? player.totalDistance : 0));
    this.currentMotionIndex = current;
    // Comes last because each player's report overwrites currentPosition and moves the marker;
    // this one leaves both at the place asked for.
    this.list[current].goto(Math.min(position - this.startOf(current), this.list[current].totalDistance));
    this.isMoving = false;
    this.tellProgress();
  }

  togglePlay(isPlaying: boolean): void {
    this.isPlaying = isPlaying;
  }

  play(): void {
    // After tasks are shown anew all of them are drawn in full, so the others have to be emptied
    // too.
    if (this.currentPosition === 0) this.goto(0);
    this.list[this.currentMotionIndex]?.play();
  }

  pause(): void {
    this.list[this.currentMotionIndex]?.pause();
  }

  updateSpeedScale(factor: number): void {
    this.speed = factor;
    for (const player of this.list) player.updateSpeedScale(factor);
  }

  onlyShowSomeTaskByIdx(indices: number[]): void {
    // An empty choice changes nothing.
    if (indices.length > 0) this.show(index => indices.includes(index));
  }

  showAllTask(): void {
    this.show(() => true);
  }

  /** Where tasks begin on the timeline. */
  getMarks(): Record<number, string> {
    const marks: Record<number, string> = { 0: '' };
    let end = 0;
    // The last task's end is no beginning: lengths 10, 20 and 30 give marks at 0, 10 and 30.
    for (const { totalDistance } of this.list.filter(({ visible }) => visible).slice(0, -1)) {
      marks[(end += totalDistance)] = '';
    }
    return marks;
  }

  getMarkPosition(): MarkerPoint {
    return this.list[this.currentMotionIndex]?.getMarkPosition() ?? [0, 0, 0];
  }

  /** What of the shown tasks is drawn. */
  get drawn(): Progress {
    const shown = this.list.filter(({ visible }) => visible);
    // Counts shown tasks only; when nothing is drawn, it is task 0 with length 0.
    const task = Math.max(
      0,
      shown.findLastIndex(({ clipDistance }) => clipDistance > 0),
    );
    return { task, length: shown[task]?.clipDistance ?? 0 };
  }

  /** Before other tasks are shown, which count anew. */
  reset(): void {
    this.totalDistance = this.currentPosition = this.currentMotionIndex = 0;
  }

  dispose(): void {
    for (const player of this.list.splice(0)) player.dispose();
    this.reset();
    this.isPlaying = false;
  }

  private tellProgress(): void {
    this.emit('progress', { loaded: this.currentPosition, total: this.totalDistance });
  }

  private startOf(index: number): number {
    return this.list
      .slice(0, index)
      .reduce((sum, { visible, totalDistance }) => sum + (visible ? totalDistance : 0), 0);
  }

  private show(isShown: (index: number) => boolean): void {
    // Visibility is set for all before any restart, since the listeners from add drop what hidden
    // players report.
    this.list.forEach((player, index) => (player.visible = isShown(index)));
    const first = this.list.findIndex(({ visible }) => visible);
    this.currentMotionIndex = Math.max(0, first);
    this.list.forEach((player, index) => {
      if (player.visible) this.totalDistance += player.totalDistance;
      player.restart(index === first);
    });
  }
}
