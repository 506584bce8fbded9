/*
 * Checks how paths are built and how a list of players runs through them. The timeline tests use
 * straight paths along x, so the marker's x is the distance within its task. Animation frames are
 * replaced by a queue that pass empties by hand, which makes each step of the playback countable.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { GCodeMotionList } from './gcode-motion-list';
import { GCodeMotionPlayer, type MarkerPoint } from './gcode-motion-player';
import { INK, type GCodePath } from './gcode-path';
import { GCodePathBuilder } from './gcode-path-builder';

/**
 * Length 0 gives a path without any place, as from an empty file.
 */
const line = (length: number): GCodePath => {
  const builder = new GCodePathBuilder();
  if (length > 0) {
    builder.addLine(0, 0, 0, 0);
    builder.addLine(length, 0, 500, 1);
  }
  return builder.finish();
};

describe('the path of a file', () => {
  it('counts the way from the first place on, with the ink of each move', () => {
    const builder = new GCodePathBuilder();
    builder.addLine(0, 0, 0, 0);
    builder.addLine(3, 4, 500, 1);
    // 3 and 4 make a way of 5, and one more along y makes 6; power 0 moves without ink.
    builder.addLine(3, 5, 0, 1);
    const { distances, inks, totalDistance } = builder.finish();
    expect([...distances]).toEqual([0, 5, 6]);
    // The top byte holds the kind of ink, the lower three the colour; half power gives a middle
    // grey.
    expect([...inks].map(ink => ink >>> 24)).toEqual([INK.none, INK.line, INK.none]);
    expect(inks[1] & 0xffffff).toBe(0x7f7f7f);
    expect(totalDistance).toBe(6);
  });

  it('turns arcs the way that their command says, and full circles', () => {
    // Starts at 0, 0 around a centre at 5, 0: a half circle of radius 5 is about 15.708 long, a
    // full one about 31.416.
    const arc = (isClockwise: boolean, endX: number) => {
      const builder = new GCodePathBuilder();
      builder.addLine(0, 0, 0, 0);
      builder.addArc(endX, 0, { i: 5, j: 0 }, isClockwise, 1001, isClockwise ? 3 : 2);
      return builder.finish();
    };
    const half = arc(false, 10);
    expect([half.x[181], half.y[181]]).toEqual([5, 5].map(value => expect.closeTo(value, 4)));
    expect(half.totalDistance).toBeCloseTo(15.70791, 4);
    // An end this close to the start means a full turn, not a tiny arc.
    const circle = arc(true, 0.0005);
    expect([circle.x[91], circle.y[91]]).toEqual([5, -5].map(value => expect.closeTo(value, 4)));
    expect(circle.totalDistance).toBeCloseTo(31.41553, 3);
  });
});

describe('the timeline', () => {
  let list: GCodeMotionList;
  let marker: MarkerPoint;
  let frames: FrameRequestCallback[];
  let time: number;

  beforeEach(() => {
    [frames, time] = [[], 1000];
    // The new length of the queue serves as handle, so handle 1 is the callback at index 0.
    // Cancelling puts an idle callback there, which keeps the other handles valid.
    vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => frames.push(callback));
    vi.stubGlobal('cancelAnimationFrame', (handle: number) => (frames[handle - 1] = () => {}));
  });
  const start = (...lengths: number[]) => {
    list = new GCodeMotionList();
    // Empty points are skipped, so marker keeps the last real place.
    list.on('updatedPosition', point => point.length && (marker = point));
    for (const length of lengths) list.add(new GCodeMotionPlayer(line(length)));
    list.init();
  };
  const pass = (count: number) => {
    for (let frame = 0; frame < count; frame++) {
      // 17 ms exceed the player's least interval of 16, so each pass is one advance. Callbacks
      // queued meanwhile wait for the next pass.
      time += 17;
      for (const callback of frames.splice(0)) callback(time);
    }
  };

  it('moves to any place, over all its tasks', () => {
    start(10, 20);
    expect(list.drawn).toEqual({ task: 1, length: 20 });
    list.goto(15);
    expect(list.list.map(({ clipDistance }) => clipDistance)).toEqual([10, 5]);
    expect([list.currentMotionIndex, list.currentPosition, marker]).toEqual([1, 15, [5, 0, 0]]);
    list.goto(3);
    expect([list.currentMotionIndex, list.currentPosition, list.drawn]).toEqual([0, 3, { task: 0, length: 3 }]);
    list.goto(30);
    expect([list.currentPosition, list.drawn]).toEqual([30, { task: 1, length: 20 }]);
  });

  it('plays one task after the other, without those that are hidden or empty', () => {
    start(3, 50, 0, 2);
    // Adding has already counted all 55, so the total has to start from 0 again before 3, 0 and 2
    // make 5.
    list.reset();
    list.onlyShowSomeTaskByIdx([0, 2, 3]);
    expect([list.totalDistance, list.getMarks(), marker]).toEqual([5, { 0: '', 3: '' }, [0, 0, 0]]);
    const positions: number[] = [];
    list.on('progress', ({ loaded }) => positions.push(loaded));
    list.togglePlay(true);
    list.play();
    // Five advances reach the end; the passes beyond them show that finished players ask for no
    // more frames.
    pass(12);
    expect(positions.at(-1)).toBe(5);
    expect([...new Set(positions)]).toEqual([0, 1, 2, 3, 4, 5]);
    expect(frames).toHaveLength(0);
  });

  it('stops where it is told, and goes on from there', () => {
    start(10);
    list.updateSpeedScale(2);
    list.togglePlay(true);
    list.play();
    // Two frames at speed 2 make 4, the five after the pause add nothing, and one more leads to 6.
    pass(2);
    list.pause();
    pass(5);
    expect(list.currentPosition).toBe(4);
    list.play();
    pass(1);
    expect(list.currentPosition).toBe(6);
  });

  it('tells where tasks begin', () => {
    start(10, 20, 30);
    expect(list.getMarks()).toEqual({ 0: '', 10: '', 30: '' });
    list.onlyShowSomeTaskByIdx([]);
    expect(list.totalDistance).toBe(60);
  });
});
