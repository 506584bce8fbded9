import type { MessageHandlers } from '@/platform/event-manager';
import { features } from '@/project/feature';
import { accountMessages } from './account-messages';
import { devicePlaceholders } from './device-messages';
import { projectMessages } from './project-messages';
import { viewMessages } from './view-messages';

/** What the project view does when the host, another view or an embedded page sends it a message. */
export const projectMessageHandler = (): MessageHandlers[] => [
  devicePlaceholders,
  accountMessages,
  viewMessages,
  projectMessages,
  ...features.messages,
];
