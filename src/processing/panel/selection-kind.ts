import type { IconName } from '@/ui/icons/glyphs';
import type { ElementSummary } from '../parameters/records';

export interface SelectionKind {
  icon: IconName;
  name: string;
}

const kind = (icon: IconName, name: string): SelectionKind => ({ icon, name: `device.element_container.${name}` });
const KINDS: Record<string, SelectionKind> = {
  RECT: kind('editor-object-type-rectangle', 'rect'),
  TEXT: kind('editor-object-type-text', 'text'),
  BITMAP: kind('editor-object-type-image-line', 'image'),
  LINE: kind('editor-object-type-line', 'line'),
  CIRCLE: kind('editor-object-type-oval', 'circle'),
};
const MULTI = kind('editor-mode-layers', 'multi_obj');
const SHAPE = kind('editor-object-type-vector', 'vector');
const COMPOUND = kind('editor-object-type-compound', 'compound_path');
const PATHS = ['PEN', 'PATH', 'POLYGON'];

/** What the panel's head says of the selection. */
export function selectionKindOf([element, ...others]: readonly ElementSummary[]): SelectionKind | undefined {
  if (!element) return undefined;
  if (others.length > 0) return MULTI;
  if (PATHS.includes(element.type)) return element.isCompoundPath ? COMPOUND : SHAPE;
  return KINDS[element.type];
}
