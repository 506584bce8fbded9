import { EditMode, type EditModeConstruction } from '../edit-mode';
import { SUB_EDIT_MODE_TABLE } from '../mode-table';
import { TextEditPlugin, type TextEditOptions } from './text-edit-plugin';

export class TextEditMode extends EditMode {
  override selectScope: EditMode['selectScope'] = 'tempLayer';
  declare curPlugin: TextEditPlugin;
  #editedId: string | null = null;

  constructor(construction: EditModeConstruction) {
    super({ ...construction, plugin: new TextEditPlugin() });
  }

  override startMode(options?: TextEditOptions): void {
    this.canvas.register(this.curPlugin);
    this.curPlugin.startTextEditModeAction(options);
    this.#editedId = this.curPlugin.activeTarget?.id ?? null;
  }
  override updateMode(): void {}
  override endMode(options?: TextEditOptions): void {
    this.curPlugin.endTextEditModeAction(options);
    this.curPlugin.removeAllListeners();
    this.canvas.unregister(this.curPlugin);
    this.#editedId = null;
  }

  override storeChanges(): Promise<void> {
    this.curPlugin.storeTyping();
    return this.curPlugin.drawn;
  }

  override afterUndo(): void {
    this.curPlugin.dropTyping();
    this.curPlugin.onTransformerChange();
  }
  override afterRedo(): void {
    this.afterUndo();
  }

  override onCopy(): string {
    return this.curPlugin.onCopy();
  }
  override onCut(): string | undefined {
    return this.curPlugin.onCut();
  }
  override onPaste(data: unknown): void {
    if (typeof data === 'string') this.curPlugin.onPaste(data);
  }
  override onDelete(): void {
    this.curPlugin.onDelete();
  }
  override removeSelected(): void {
    this.curPlugin.onDelete();
  }
  override selectAll(): void {
    this.curPlugin.setAllSelection();
  }
  override getCurModeEditDisplayId(): string | null {
    return this.#editedId;
  }
}

SUB_EDIT_MODE_TABLE.TEXT_EDIT = {
  mode: TextEditMode,
  modeConfig: { enableDisplayLayerInteractive: false },
  persistent: true,
};
