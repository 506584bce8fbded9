import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';

export type ErasingTool = 'magicWand' | 'eraser';

interface ToolEntry {
  id: ErasingTool;
  icon: IconName;
  name: TextKey;
  desc: TextKey;
  /** What of it can be set. */
  attribute: TextKey;
}

export const ERASING_TOOLS: readonly ToolEntry[] = [
  {
    id: 'magicWand',
    icon: 'editor-image-edit-magic',
    name: 'editor.image_process.tool_magic_wand',
    desc: 'editor.image_process.tool_magic_wand_desc',
    attribute: 'editor.image_process.attr_aberration',
  },
  {
    id: 'eraser',
    icon: 'editor-image-edit-eraser',
    name: 'editor.image_process.tool_eraser',
    desc: 'editor.image_process.tool_eraser_desc',
    attribute: 'editor.image_process.attr_size',
  },
];
