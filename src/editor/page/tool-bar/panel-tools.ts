/*
 * Lists the tool bar's panel buttons as data in two groups, one for drawing and one for ready-made
 * things. An entry names its panel, title and icon, and may add a command, a mark or a condition.
 */
import type { CommandId } from '@/editor/commands';
import { neighbours } from '@/project/neighbours';
import { LeftPanel } from '@/project/stores/left-panel-store';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';
import type { NewTool } from './use-new-marks';

/** A button that opens a panel with things to place. */
export interface PanelTool {
  panel: LeftPanel;
  title: TextKey;
  icon: IconName;
  command?: CommandId;
  /**
   * Has to be one of the tools for which `useNewMarks` keeps a stored state.
   */
  mark?: NewTool;
  /** The mark is a point, not a word. */
  dot?: boolean;
  show?(): boolean;
}

export const TOOLS_TO_DRAW: readonly PanelTool[] = [
  { panel: LeftPanel.ShapeList, title: 'editor.mode.shape', icon: 'editor-mode-shape', command: 'toggleShapes' },
  {
    panel: LeftPanel.ExternalAppList,
    title: 'editor.application_center.title',
    icon: 'editor-mode-apps',
    mark: 'applications',
    dot: true,
  },
];

export const READY_MADE: readonly PanelTool[] = [
  {
    panel: LeftPanel.TemplateList,
    title: 'editor.v1_0.Templates',
    icon: 'editor-mode-templates',
    mark: 'templates',
    // A function, so the device is looked at when asked and not when this list is made.
    show: () => Boolean(neighbours.device.isTjDevice),
  },
  { panel: LeftPanel.Imagora, title: 'v2_2.imagora', icon: 'editor-mode-imagora', mark: 'imagora', dot: true },
];
