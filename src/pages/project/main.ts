import '@/pages/shared/console-redirect';
import { startEditorPage } from '@/editor/page';
import { trackClicks } from '@/pages/shared';
import { startProjectLoading } from '@/pages/shared/project-loading';

const element = (id: string) => document.getElementById(id)!;

startProjectLoading(element('loading'), element('loading-bar'));
trackClicks();
void startEditorPage(element('app'));
