import type { CDPSession, Page } from 'puppeteer-core';
import type { App } from '../app';

/** The tab bar lies above the project. */
export const TOP = 40;

/** On the project's page. */
export type Place = readonly [x: number, y: number];

type Phase = 'down' | 'move' | 'up';
type Button = 'left' | 'right';

/** A mouse or one finger. Its events carry times of their own: a busy machine delivers them late, a hand is quick. */
export class Hand {
  /** Where it rests. */
  place: Place = [-1, -1];
  #held: Button | undefined;
  #page?: Page;
  #input!: CDPSession;

  constructor(
    private readonly app: App,
    readonly kind: 'mouse' | 'finger',
  ) {}

  async #send(
    phase: Phase,
    place: Place,
    { time = Date.now() / 1000, button = 'left' as Button, count = 1 } = {},
  ): Promise<void> {
    if (this.#page !== this.app.page) {
      this.#page = this.app.page;
      this.#input = await this.#page.createCDPSession();
    }
    this.place = place;
    const [x, y] = [place[0], place[1] + TOP];
    if (this.kind === 'finger') {
      await this.#input.send('Input.dispatchTouchEvent', {
        type: ({ down: 'touchStart', move: 'touchMove', up: 'touchEnd' } as const)[phase],
        touchPoints: phase === 'up' ? [] : [{ x, y, id: 0 }],
        timestamp: time,
      });
      return;
    }
    if (phase === 'down') this.#held = button;
    const held = this.#held;
    if (phase === 'up') this.#held = undefined;
    await this.#input.send('Input.dispatchMouseEvent', {
      type: ({ down: 'mousePressed', move: 'mouseMoved', up: 'mouseReleased' } as const)[phase],
      x,
      y,
      timestamp: time,
      buttons: phase === 'up' || !held ? 0 : held === 'left' ? 1 : 2,
      clickCount: phase === 'move' ? 0 : count,
      button: held ?? 'none',
    });
  }

  /** A finger can't point without touching. */
  async point(place: Place): Promise<void> {
    if (this.kind === 'mouse') await this.#send('move', place);
  }

  /** The `count`th one in a row. */
  async click(place: Place, count = 1): Promise<void> {
    await this.point(place);
    await this.#send('down', place, { count });
    await this.#send('up', place, { count });
  }

  async rightClick(place: Place): Promise<void> {
    await this.point(place);
    await this.#send('down', place, { button: 'right' });
    await this.#send('up', place);
  }

  async doubleClick(place: Place): Promise<void> {
    await this.point(place);
    const now = Date.now() / 1000;
    for (const count of [1, 2]) {
      const time = now + 0.15 * count;
      await this.#send('down', place, { time, count });
      await this.#send('up', place, { time: time + 0.05, count });
    }
  }

  async drag(from: Place, ...way: Place[]): Promise<void> {
    await this.hold(from, ...way);
    await this.release();
  }

  /** Drags, and doesn't let go yet. */
  async hold(from: Place, ...way: Place[]): Promise<void> {
    await this.point(from);
    await this.#send('down', from);
    let [x, y] = from;
    for (const [toX, toY] of way) {
      for (let step = 1; step <= 6; step++)
        await this.#send('move', [x + ((toX - x) * step) / 6, y + ((toY - y) * step) / 6]);
      [x, y] = [toX, toY];
    }
  }

  async release(): Promise<void> {
    await this.#send('up', this.place);
  }
}
