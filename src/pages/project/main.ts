import '@/platform/console-redirect';
import { provideEditorParts, startEditorPage } from '@/editor/page';
import { FillStyle, LineStyle } from '@/editor/page/paint';
import { FloatingPanel, provideEditPanels } from '@/imaging/floating-panel';
import { trackClicks } from '@/platform';
import { startProjectLoading } from '@/platform/project-loading';

const element = (id: string) => document.getElementById(id)!;

startProjectLoading(element('loading'), element('loading-bar'));
trackClicks();

provideEditPanels({ FillStyle, LineStyle });
provideEditorParts({ dialogs: [FloatingPanel] });
void startEditorPage(element('app'));
