/*
 * Lays out the screens of a job as plain data: one entry for the preview, one for the upload and
 * one for the machine at work, each naming its components and their props. stepsOf builds the
 * application's list from the context, asks the extension for its own steps and gives both to the
 * merger. Nothing is kept between calls, so a plain value such as disConnect stays as it was when
 * the list was built, until stepsOf is called again.
 */
import type { Component } from 'vue';
import { CalculateSteps } from '@/platform/tasks/calculate-steps';
import { PROCESSING_MODE, PROCESSING_STEP_NAMES, type PROCESSING_EVENT } from '@/protocol/processing';
import type { DeviceExtension, DeviceInfo } from '@/project/device-extension';
import InProcessingHeader from './headers/in-processing-header.vue';
import PreviewHeader from './headers/preview-header.vue';
import UploadHeader from './headers/upload-header.vue';
import InProcessingContent from './in-processing-content.vue';
import type { JobRecord } from './job-record';
import { shortTime } from './job-times';
import InProcessingRightSider from './panels/in-processing-right-sider.vue';
import UploadRightSider from './panels/upload-right-sider.vue';
import PreviewContent from './preview-content.vue';

export interface Part {
  component?: Component;
  props?: Record<string, unknown>;
}
export type PartName = 'header' | 'content' | 'leftSider' | 'rightSider' | 'footer';
export interface JobStep {
  name: string;
  /** A screen of its own, or the parts of the common layout. */
  placeholder: Part & Partial<Record<PartName, Part>>;
}

/**
 * The upload callback goes out under two names: onUploadGCode for the preview header and
 * handleUploadGcode for the extension. The goto callback is in neither list; it travels through
 * the merger's defaultProps.
 */
export interface StepContext {
  ext: DeviceExtension;
  deviceInfo: DeviceInfo;
  processingState: Partial<JobRecord>;
  disConnect: boolean;
  isCurrentTask: boolean;
  processStatus: PROCESSING_EVENT;
  isShowCountTime: boolean;
  timeUse: number | null;
  batchProcessStepModalVisible: boolean;
  unit: unknown;
  uploadGcode: () => unknown;
  goto: (stepName: string) => void;
}

function defaultSteps(context: StepContext): JobStep[] {
  const { ext, deviceInfo, processingState, disConnect, isCurrentTask, processStatus, isShowCountTime } = context;
  // Shared by the header and the right sider of the processing step. The preview and upload parts
  // get shorter lists of their own.
  const common = { ext, deviceInfo, processingState, disConnect, isCurrentTask, processStatus };
  // The fallback counts for the footer and the repeat lookup alone; stepsOf gives the extension
  // its processingMode as it is, even when unset.
  const mode: string = ext.processingMode ?? PROCESSING_MODE.LASER_PLANE;
  // A machine that says nothing about repeating may repeat: with { A: false }, mode A yields
  // false, while a mode B that isn't listed falls through to true. Without a footerComponent the
  // preview entry has no footer key at all, rather than an empty one.
  const { footerComponent, enableRepeatProcess = {} } = ext.config.process;
  return [
    {
      name: PROCESSING_STEP_NAMES.PREVIEW,
      placeholder: {
        header: {
          component: PreviewHeader,
          props: { ext, processingState, disConnect, onUploadGCode: context.uploadGcode },
        },
        content: { component: PreviewContent, props: { ext, info: deviceInfo } },
        ...(footerComponent && {
          footer: { component: footerComponent, props: { processingState, timeFormat: shortTime, mode } },
        }),
      },
    },
    {
      name: PROCESSING_STEP_NAMES.UPLOAD,
      placeholder: {
        header: { component: UploadHeader, props: { ext } },
        rightSider: { component: UploadRightSider, props: { deviceInfo, ext } },
      },
    },
    {
      name: PROCESSING_STEP_NAMES.PROCESSING,
      placeholder: {
        header: {
          component: ext.queryProcessingHeaderCom(processStatus) ?? InProcessingHeader,
          props: { ...common, enableRepeat: enableRepeatProcess[mode] ?? true },
        },
        rightSider: {
          component: InProcessingRightSider,
          props: {
            ...common,
            isShowCountTime,
            timeUse: context.timeUse,
            supportProcessingProgress: ext.supportProcessingProgress,
            modal: { batchProcessStepModalVisible: context.batchProcessStepModalVisible },
          },
        },
        content: {
          component: ext.queryProcessingContentCom(processStatus) ?? InProcessingContent,
          props: { ext, info: deviceInfo },
        },
      },
    },
  ];
}

/** The steps that this machine takes, with the application's own screens where it brings none. */
export function stepsOf(context: StepContext): JobStep[] {
  const { ext, deviceInfo, disConnect, isCurrentTask, processingState, unit, uploadGcode, goto } = context;
  // The extension gets the device twice: info is a shallow copy, so assigning to its top-level
  // fields leaves the original alone, while deviceInfo is the shared object itself.
  const own = ext.getProcessingSteps(ext.processingMode, {
    info: { ...deviceInfo },
    deviceInfo,
    disConnect,
    isCurrentTask,
    processingState,
    unit,
    handleUploadGcode: uploadGcode,
  }) as JobStep[];
  const merger = new CalculateSteps();
  // Has to be set before doCalculate runs on this merger. A new merger is made for each call, so
  // one context's goto can't linger in the next.
  merger.defaultProps = { goto };
  return merger.doCalculate(defaultSteps(context), own);
}
