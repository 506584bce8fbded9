/** Usage events and error reports. Nothing leaves the computer unless the deployment names an address. */
export * from './application-events';
export { trackClicks } from './click-tracking';
export * from './device-events';
export * from './editor-events';
export * from './error-reports';
export * from './measurement';
export * from './sources';
export { gtmLoginWithKey, gtmLogout, sensorsTrack } from './usage-client';
