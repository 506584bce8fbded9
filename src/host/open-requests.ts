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
  private readonly waiting: string[] = [];
  private isHeard = false;

  constructor(
    private readonly tellTabBar: (channel: string, target: string) => void,
    private readonly showWindow: () => void,
  ) {}

  /** Of a second start, which ends at once. */
  takeOver({ argv, workingFolder }: SecondStart): void {
    const { schemeUrl, filePath } = parseE2EArguments(argv);
    const target = findOpenArgument(argv) || schemeUrl || filePath;
    console.log('=> open by command line', { argv, target });
    if (target) this.open(hasSchemeUrl(target) ? target : resolve(workingFolder, target));
    this.showWindow();
  }

  /**
   * Asked by the tab bar at its start, which gets what this start was given; from then on files and links reach it as
   * messages. So does what other starts have brought meanwhile.
   */
  takeFirst(): OpenArguments {
    const own = this.isHeard ? undefined : findOwn();
    this.isHeard = true;
    const waiting = this.waiting.splice(0);
    const opened = own ?? openArguments(waiting.shift() ?? '');
    console.log('=> open app args', opened);
    for (const target of waiting) this.open(target);
    return opened;
  }

  private open(target: string): void {
    console.log('=> open', { target, isHeard: this.isHeard });
    if (!this.isHeard) {
      this.waiting.push(target);
      return;
    }
    if (hasSchemeUrl(target)) this.tellTabBar(SHELL_CHANNELS.RENDERER_SCHEME, target);
    else if (isProjectFile(target)) this.tellTabBar(SHELL_CHANNELS.OPEN_FILE, target);
    this.showWindow();
  }
}
