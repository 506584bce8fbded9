/*
 * Starts the project page: loading display, click tracking and account first, then the features,
 * then the editor. The console import stands first because modules are evaluated in import order.
 */
import '@/platform/console-redirect';
import { cloud } from '@/cloud/feature';
import { setUpAccount } from '@/cloud/account';
import { devices } from '@/devices/feature';
import { editor } from '@/editor/feature';
import { startEditorPage } from '@/editor/page';
import { imaging } from '@/imaging/feature';
import { library } from '@/library/feature';
import { trackClicks } from '@/platform/analytics/click-tracking';
import { startProjectLoading } from '@/platform/project-loading';
import { processing } from '@/processing/feature';
import { addFeature } from '@/project/feature';
import { loadDevTests } from './dev-tests';

const element = (id: string) => document.getElementById(id)!;

startProjectLoading(element('loading'), element('loading-bar'));
trackClicks();
setUpAccount();

// Features are added before the editor page starts.
for (const feature of [editor, imaging, devices, library, processing, cloud]) addFeature(feature);
void startEditorPage(element('app'));
// Not awaited, like the editor's start, so neither holds up the other.
void loadDevTests();
