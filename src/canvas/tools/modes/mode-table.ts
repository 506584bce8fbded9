import type { ModeConfig } from '../../contracts';
import type { EditMode, EditModeConstruction } from './edit-mode';

export interface SubEditModeRow {
  mode: new (construction: EditModeConstruction) => EditMode;
  modeConfig?: Partial<ModeConfig>;
  /** One object serves every entry, so that its plug-in and fields survive. */
  persistent?: boolean;
  /** Changes to these tools don't end the mode. */
  noAutoFinishModes?: ReadonlySet<string>;
}

/** Every sub-edit mode registers its row here. */
export const SUB_EDIT_MODE_TABLE: Partial<Record<string, SubEditModeRow>> = {};
