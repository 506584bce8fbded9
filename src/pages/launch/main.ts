/*
 * Runs the launch screen: the weaving starts at once, and the close button asks the host to close
 * the launch. When the main window is about to be ready, the host hears that the launch has
 * finished, after the animation or the longest wait.
 */
import { getBridge, pageGlobals } from '@/platform/get-bridge';
import { SHELL_CHANNELS } from '@/protocol/channels';
import type { HostChannel } from '@/protocol/host-channels';
import './launch.css';
import { weave } from './weaving';

/** The longest that the finished application waits for the animation. */
const LONGEST_WAIT = 600;

const tellHost = (channel: HostChannel) => void getBridge()?.postMessageToMain(`MAIN_PROCESS:${channel}`);
const find = <T extends Element>(selector: string) => document.querySelector<T>(selector)!;

const woven = weave(find('#threads'), find<SVGCircleElement>('#head'));

pageGlobals.$rpcClient?.on(SHELL_CHANNELS.MAIN_WINDOW_TO_BE_READY, async () => {
  // Goes on at once if the weaving is already over.
  await Promise.race([woven, new Promise(done => setTimeout(done, LONGEST_WAIT))]);
  tellHost(SHELL_CHANNELS.LAUNCH_FINISHED);
});

const close = find<HTMLButtonElement>('#close');
close.classList.toggle('mac', getBridge()?.isMac ?? false);
close.addEventListener('click', () => tellHost(SHELL_CHANNELS.CLOSE_LAUNCH));
