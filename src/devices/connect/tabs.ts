import type { IconName } from '@/ui';

export const TABS = { USB: 'USB', WIFI: 'WIFI', IP: 'IP', ETH: 'ETH', FIRMWARE: 'FIRMWARE', SERIAL: 'USB' } as const;
export type ConnectTab = (typeof TABS)[keyof typeof TABS];

export const tabList = [
  { tab: TABS.USB, icon: 'common-usb', label: 'device.connect.usb' },
  { tab: TABS.WIFI, icon: 'common-wifi', label: 'device.connect.wifi' },
  { tab: TABS.IP, icon: 'device-network', label: 'device.connect.ip' },
  { tab: TABS.ETH, icon: 'device-plug', label: 'device.connect.eth' },
] as const satisfies { tab: ConnectTab; icon: IconName; label: string }[];
