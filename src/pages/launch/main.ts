import { SHELL_CHANNELS } from '@/protocol/channels';
import { getBridge, pageGlobals } from '@/pages/shared/get-bridge';

const tellHost = (channel: string) => getBridge()?.postMessageToMain(`MAIN_PROCESS:${channel}`);

pageGlobals.$rpcClient?.on(SHELL_CHANNELS.MAIN_WINDOW_TO_BE_READY, () => {
  setTimeout(() => void tellHost(SHELL_CHANNELS.LAUNCH_FINISHED), 600);
});
