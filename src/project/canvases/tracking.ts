import {
  gtmAnchorAdd,
  gtmAnchorTypeChange,
  gtmCreateRulerGuide,
  gtmFusionNode,
  gtmParseNode,
  gtmTextBend,
  gtmVectorEditor,
  gtmVectorExit,
} from '@/platform/analytics/editor-events';

const TRACKERS: Record<string, ((data: any) => void) | undefined> = {
  vectorEditor: gtmVectorEditor,
  anchorTypeChange: gtmAnchorTypeChange,
  anchorAdd: gtmAnchorAdd,
  fusionNode: gtmFusionNode,
  vectorExit: gtmVectorExit,
  parseNode: gtmParseNode,
  createRulerGuide: gtmCreateRulerGuide,
  textCurve: gtmTextBend,
};

/** One event for the usage statistics. */
export const track = (event: string, data: Record<string, unknown> = {}): void => TRACKERS[event]?.(data);
