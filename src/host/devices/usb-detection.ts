import type { ViewManager } from '../views/view-manager';
import { ProcessBasic } from './processes/process-basic';

/** Tells all views when a device is plugged in or pulled out. Gives the function that ends it. */
export const startUsbDetection = (views: Pick<ViewManager, 'messageToAllView'>): (() => void) => {
  const client = new ProcessBasic('usb-detect');
  client.on('message', ({ type, data }: { type: string; data: string }) => {
    if (type === 'usbChange') views.messageToAllView({ eventName: 'usbChange', data: { status: data } });
  });
  client.request({ type: 'setupUsbDetect' }).then(
    () => console.log('usbDetectHelper setup success'),
    error => console.error('usbDetectHelper setup error', error),
  );
  return () => client.destroy();
};
