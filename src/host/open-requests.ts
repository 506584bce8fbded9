import { resolve } from 'node:path';
import { SHELL_CHANNELS } from '@/protocol/channels';
import type { SecondStart } from './instance-lock';
import {
  findOpenArgument,
  hasSchemeUrl,
  isProjectFile,
  openArguments,
  type OpenArguments,
  parseE2EArguments,
  startArguments,
} from './start-arguments';

/** What this start was given to open. */
function findOwn(): OpenArguments | undefined {
  const { schemeUrl, filePath } = parseE2EArguments(startArguments);
  const given = [
    { schemeUrl, filePath: filePath && resolve(filePath) },
    openArguments(findOpenArgument(startArguments) ?? ''),
  ];
  return given.find(one => Boolean(one.schemeUrl || one.filePath));
}

/** Files and links that this start and others are given. They wait here until the tab bar can take them. */
export class OpenRequests {
  private readonly openCmd: string[] = [];
  private isHeard = false;

  constructor(
    private readonly sendMsgToCommon: (channel: string, target: string) => void,
    private readonly showWindow: () => void,
  ) {}

  /** Of a second start, which ends at once. */
  openByCommandLine({ argv, workingFolder }: SecondStart): void {
    const { schemeUrl, filePath } = parseE2EArguments(argv);
    const target = findOpenArgument(argv) || schemeUrl || filePath;
    console.log('=> open by command line', { argv, target });
    if (target) this.openTarget(hasSchemeUrl(target) ? target : resolve(workingFolder, target));
    this.showWindow();
  }

  /**
   * Asked by the tab bar at its start, which gets what this start was given; from then on files and links reach it as
   * messages. So does what other starts have brought meanwhile.
   */
  getOpenAppArgs(): OpenArguments {
    const own = this.isHeard ? undefined : findOwn();
    this.isHeard = true;
    const waiting = this.openCmd.splice(0);
    const opened = own ?? openArguments(waiting.shift() ?? '');
    console.log('=> open app args', opened);
    for (const target of waiting) this.openTarget(target);
    return opened;
  }

  private openTarget(target: string): void {
    if (hasSchemeUrl(target)) this.openUrl(target);
    else this.openFile(target);
  }

  private openUrl(link: string): void {
    this.open(link, SHELL_CHANNELS.RENDERER_SCHEME);
  }

  /** What is no project only brings the window to the front. */
  private openFile(path: string): void {
    this.open(path, isProjectFile(path) && SHELL_CHANNELS.OPEN_FILE);
  }

  private open(target: string, channel: string | false): void {
    console.log('=> open', { target, isHeard: this.isHeard });
    if (!this.isHeard) {
      this.openCmd.push(target);
      return;
    }
    if (channel) this.sendMsgToCommon(channel, target);
    this.showWindow();
  }
}
