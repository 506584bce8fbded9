/*
 * Runs the mode in which single contours of a compound path can be selected, deleted and pasted.
 * The mode holds the selection and the selectable contours, while its plugin changes the path
 * itself. After a step that may alter the contours, the scope is read from the plugin again.
 * Loading the module enters the mode in the shared table.
 */
import type { ElementRecord, SceneElement } from '../contracts';
import type { PathElement } from '../model/path-element';
import { EditMode, type EditModeConstruction } from './modes/edit-mode';
import { SUB_EDIT_MODE_TABLE } from './modes/mode-table';
import { CompoundPathEditPlugin, type CompoundPathEditOptions, isPath } from './compound-path-plugin';

const asElements = (paths: readonly PathElement[]) => paths as unknown as SceneElement[];

/** Editing the contours of a compound path like elements of their own. */
class CompoundPathEditMode extends EditMode {
  override selectScope: SceneElement[] = [];
  /**
   * Narrows the type only. A real field here could overwrite the plugin that the base constructor
   * has set.
   */
  declare curPlugin: CompoundPathEditPlugin;

  constructor(construction: EditModeConstruction) {
    super({ ...construction, plugin: new CompoundPathEditPlugin() });
  }

  #followContours(): void {
    this.selectScope = asElements(this.curPlugin.paths);
  }

  override startMode(options?: CompoundPathEditOptions): void {
    this.canvas.register(this.curPlugin);
    this.curPlugin.startEditModeAction(options);
    // The plugin must have started before its contours are read.
    this.#followContours();
  }
  override updateMode(): void {}
  override endMode(options?: CompoundPathEditOptions): void {
    this.selected = [];
    this.curPlugin.endEditModeAction(options);
    this.curPlugin.removeAllListeners();
    this.canvas.unregister(this.curPlugin);
    this.selectScope = [];
  }

  override setSelected(elements: SceneElement[]): void {
    // removeSelected hands this list to the plugin as it stands, so it may hold paths only.
    this.selected = elements.filter(isPath) as SceneElement[];
    this.canvas.select(elements);
  }

  override removeSelected(): void {
    // Keeps the list, since the field is emptied before the plugin removes these paths.
    const { selected } = this;
    if (!selected.length) return;
    this.selected = [];
    this.canvas.select([]);
    this.curPlugin.removePaths(selected);
    this.#followContours();
  }
  override onDelete(): void {
    this.removeSelected();
  }

  override onPaste(data: unknown): void {
    // A single record and an array of records both become a flat list here.
    const paths = this.curPlugin.importPaths([data].flat() as ElementRecord[]);
    if (!paths.length) return;
    this.curPlugin.addPaths(paths);
    this.setSelected(asElements(paths));
    this.#followContours();
  }

  override afterUndo(): void {
    this.curPlugin.refresh();
    this.#followContours();
  }
  override afterRedo(): void {
    this.afterUndo();
  }

  override draft(): ElementRecord | undefined {
    return this.curPlugin.draft();
  }

  override getCurModeEditDisplayId(): string | null {
    return this.curPlugin.actId;
  }

  override onEsc(): void {
    this.setSelected([]);
    this.canvas.backToSelecting();
  }
}

SUB_EDIT_MODE_TABLE.COMPOUND_PATH_EDIT = {
  mode: CompoundPathEditMode,
  modeConfig: { enableDisplayLayerInteractive: false },
  persistent: true,
};
