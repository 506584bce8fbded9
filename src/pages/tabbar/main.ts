import { getBridge } from '@/pages/shared/get-bridge';

document.body.textContent = 'tab bar';
getBridge()?.mainWindowLoaded();
