import type { GuideConfig, GuideStep } from '@/platform/guide/guide-step';

/** A text key, alone or with its variables. */
export type GuideText = string | ({ key: string } & Record<string, unknown>);

export interface WelcomeEntry {
  title: GuideText;
  image?: string;
  content: string;
  skip: string;
  start: string;
}

export interface FinishEntry {
  /** Address of the closing animation. */
  doneSrc?: string;
  title: string;
  content: string;
  caseList?: { name: string; imgSrc: string }[];
  video?: string;
  /** Where more projects are. */
  link?: string;
}

export interface GuideStyle {
  color?: string;
  backgroundColor?: string;
  modalColor?: string;
  modalBackgroundColor?: string;
  [property: string]: unknown;
}

/** The guide that a machine's package brings. */
export interface DeviceGuide extends GuideConfig {
  welcomeStep: WelcomeEntry[];
  finishStep: FinishEntry[];
  /** Path or address of the example project. */
  kvxFile?: string;
  /** In usage events. */
  GUIDE_NAME?: string;
  guideStyle?: GuideStyle;
  functionEntranceVisible?: Record<string, boolean>;
}

export type { GuideStep };
