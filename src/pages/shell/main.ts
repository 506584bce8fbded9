import '@fontsource-variable/inter/index.css';
import { TELL_HOST, type ShellPage, type ShellPageMessage } from '@/protocol/shell-page';
import { handOutDatabasePorts } from './database-ports';
import { focusFrame, onFrameLoaded, reloadFrame, removeFrame, setFrame } from './frames';
import { pickFiles } from './file-picker';
import { keepAwake } from './keep-awake';
import { showMenu } from './menu';
import { ask } from './question';

const tellHost = (message: ShellPageMessage) => {
  const binding = (window as unknown as Record<string, ((text: string) => void) | undefined>)[TELL_HOST];
  binding?.(JSON.stringify(message));
};

const size = () => ({ width: window.innerWidth, height: window.innerHeight });

const workArea = () => {
  const {
    availLeft = 0,
    availTop = 0,
    availWidth,
    availHeight,
  } = screen as Screen & { availLeft?: number; availTop?: number };
  return { x: availLeft, y: availTop, width: availWidth, height: availHeight };
};

const watchScale = () => {
  const query = matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`);
  const changed = () => {
    tellHost({ type: 'scale', workArea: workArea() });
    watchScale();
  };
  query.addEventListener('change', changed, { once: true });
};

const greet = () => tellHost({ type: 'ready', size: size(), workArea: workArea() });

const shell: ShellPage = {
  greet,
  setFrame,
  reloadFrame,
  removeFrame,
  focusFrame,
  showMenu,
  ask,
  keepAwake,
  chosenFiles: [],
  async pickFiles(picker) {
    shell.chosenFiles = await pickFiles(picker);
    return shell.chosenFiles.length;
  },
  download(url, name) {
    const link = document.createElement('a');
    link.href = url;
    link.download = name;
    link.click();
  },
};
Object.assign(window, { shell });

onFrameLoaded(id => tellHost({ type: 'loaded', id }));
const tellSize = () => tellHost({ type: 'resize', size: size() });
window.addEventListener('resize', tellSize);
// The browser has no event for a change before its first frame, when window managers give the window its place.
requestAnimationFrame(() => requestAnimationFrame(tellSize));
// The browser's own key makes no element of the page full, only the window.
matchMedia('(display-mode: fullscreen)').addEventListener('change', ({ matches }) =>
  tellHost({ type: 'fullscreen', on: matches }),
);

document.addEventListener('visibilitychange', () => document.hidden || tellHost({ type: 'restored' }));

// The host holds the close back, so that the tab bar can ask about unsaved projects first.
window.addEventListener('beforeunload', event => event.preventDefault());

// A press that comes while views change their places may still be given to this page. It must not take the keyboard from
// the view in front, and neither does one beside a menu.
window.addEventListener('mousedown', event => event.preventDefault());

handOutDatabasePorts();
watchScale();
greet();
