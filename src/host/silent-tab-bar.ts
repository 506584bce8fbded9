import type { Shell } from './shell/shell';
import type { TextManager } from './text-manager';

export type Choice = 'quit' | 'loadAgain';

/** What the user wants when the tab bar, which would close the projects, doesn't answer. */
export async function askAboutSilentTabBar(shell: Shell, texts: TextManager): Promise<Choice> {
  const say = (key: string, english: string) => texts.t(key) ?? english;
  const answer = await shell.ask({
    title: say('window.tab_bar_is_silent', 'The tab bar does not answer'),
    text: say(
      'window.load_or_quit',
      'Load it again to close your projects one by one, or quit now. Changes that are not saved may be lost.',
    ),
    answers: [say('common.menu.quit', 'Quit'), say('window.load_again', 'Load again')],
  });
  return answer === 0 ? 'quit' : 'loadAgain';
}
