/*
 * Asks the user to accept the agreement and remembers a yes in the store. The page's answer, its
 * crash or a call of refuse from outside settles one promise, each by way of leave, which also
 * takes the listeners off. Only then is the screen destroyed and the answer returned.
 */
import { AGREEMENT_VERSION } from '@/protocol/agreement';
import { SHELL_CHANNELS } from '@/protocol/channels';
import type { JsonStore } from './json-store';
import type { RequestServer } from './request-server';
import type { WindowManager } from './window-manager';

/** The agreement that everybody accepts once, and again when it has changed. */
export class Agreement {
  /** While it is asked for: counts as a no. */
  refuse: (() => void) | undefined;

  constructor(
    private readonly store: JsonStore,
    private readonly ipc: RequestServer,
  ) {}

  get isAccepted(): boolean {
    // Who accepts without the tick gets in this time but is asked again at the next start, as
    // after a change of version.
    return this.store.get('no_prompt_again') === true && this.store.get('current_version') === AGREEMENT_VERSION;
  }

  async ask(winManager: WindowManager): Promise<boolean> {
    const screen = winManager.createProtocol();
    const accepted = await new Promise<boolean>(settle => {
      const stops = [
        this.ipc.on(SHELL_CHANNELS.AGREEMENT_CONFIRMED, (_, checked: boolean) => {
          // Saves the tick alone; the question stays open until an answer comes.
          console.log('=> agreement confirmed');
          this.store.set('no_prompt_again', checked);
        }),
        this.ipc.on(SHELL_CHANNELS.AGREEMENT_ACCEPTED, (_, checked: boolean) => {
          console.log('=> agreement accepted');
          this.store.set('no_prompt_again', checked);
          this.store.set('current_version', AGREEMENT_VERSION);
          leave(true);
        }),
        this.ipc.on(SHELL_CHANNELS.AGREEMENT_CANCELLED, () => leave(false)),
      ];
      // A crashed page can't send an answer, so this counts as a no.
      screen.onCrash = () => {
        console.error('=> Error during privacy protocol check:', 'its page has crashed');
        leave(false);
      };
      // The handlers above may name it before this line because they run only later.
      const leave = (answer: boolean) => {
        stops.forEach(stop => stop());
        this.refuse = undefined;
        settle(answer);
      };
      this.refuse = () => leave(false);
    });
    if (!accepted) console.log('=> User canceled the agreement');
    screen.destroy();
    return accepted;
  }
}
