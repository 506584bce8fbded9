import '@/platform/console-redirect';
import { devices } from '@/devices/feature';
import { editor } from '@/editor/feature';
import { startEditorPage } from '@/editor/page';
import { imaging } from '@/imaging/feature';
import { trackClicks } from '@/platform';
import { startProjectLoading } from '@/platform/project-loading';
import { addFeature } from '@/project/feature';

const element = (id: string) => document.getElementById(id)!;

startProjectLoading(element('loading'), element('loading-bar'));
trackClicks();

for (const feature of [editor, imaging, devices]) addFeature(feature);
void startEditorPage(element('app'));
