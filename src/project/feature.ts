import { shallowReactive, type Component } from 'vue';
import type { MessageHandlers } from '@/platform/event-manager';
import type { Command, FeatureCommandId } from './command';
import { neighbours, type Services } from './neighbours';
import type { EditDragglePanelType } from './stores/edit-panel-store';
import type { ExtraApp } from './stores/extra-app-store';
import type { LeftPanel } from './stores/left-panel-store';

/** What is shown inside the editor's page. What isn't there has no button either. */
export interface EditorParts {
  leftPanels: Partial<Record<LeftPanel, Component>>;
  /** The machine's side: its panel, and the buttons below it. */
  rightPanel?: Component;
  processButtons?: Component;
  /** Above the garment printer’s own Print. */
  besidePrint: Component[];
  collapsedRightPanel?: Component;
  /** At the right end of the top bar. */
  headerEnd: Component[];
  /** In the top bar, behind Save and behind Redo. */
  afterSave: Component[];
  afterRedo: Component[];
  /** At the left end of the bottom bar. */
  bottomBar: Component[];
  /** Above the drawing, clipped where the rulers begin. */
  canvasOverlays: Component[];
  /** Dialogs and floating panels; each decides itself when it shows. */
  dialogs: Component[];
}

/** A place of the strip above the drawing. The strip knows when it is shown. */
export interface Section {
  component: Component;
  attrs?: Record<string, unknown>;
}

type Panels<Kind extends string> = Partial<Record<Exclude<Kind, ''>, Component>>;

/**
 * What an area adds to the application: its table of contents. Each has one in its `feature.ts`, and
 * `pages/project/main.ts` lists them. Components are named with `defineAsyncComponent`, so that each loads when it is
 * first shown.
 */
export interface Feature {
  /** What others reach as `neighbours.device`, `neighbours.job`… */
  services?: Partial<Services>;
  editorParts?: Partial<EditorParts>;
  /** By the place's id in the strip. */
  sections?: Record<string, Section>;
  /** What the floating panel can show. A panel may expose `cancel`, which takes back what wasn't applied. */
  editPanels?: Panels<EditDragglePanelType>;
  /** The views of the extra tools. */
  extraApps?: Panels<ExtraApp>;
  /** Menus, keys and buttons name them by id. */
  commands?: Record<FeatureCommandId, Command>;
  /** What the project's view answers to. If several areas handle a message, all run, and the last one's answer counts. */
  messages?: MessageHandlers;
  /** What the forms of machines' packages name in their templates. */
  components?: Record<string, Component>;
  /** Pieces that have all of theirs in one file, such as a panel with its command. */
  parts?: Feature[];
}

/** What all features together have brought. */
export const features = {
  parts: shallowReactive<EditorParts>({
    leftPanels: {},
    headerEnd: [],
    afterSave: [],
    afterRedo: [],
    bottomBar: [],
    canvasOverlays: [],
    dialogs: [],
    besidePrint: [],
  }),
  sections: shallowReactive<Record<string, Section>>({}),
  editPanels: shallowReactive<Panels<EditDragglePanelType>>({}),
  extraApps: shallowReactive<Panels<ExtraApp>>({}),
  /** The editor's own ones too. */
  commands: shallowReactive<Record<string, Command>>({}),
  messages: [] as MessageHandlers[],
  components: {} as Record<string, Component>,
};

/** Lists and tables add to those that are there; of single parts the last one counts. */
function addParts(given: Partial<EditorParts>): void {
  const parts = features.parts as unknown as Record<string, unknown>;
  for (const [name, part] of Object.entries(given)) {
    const there = parts[name];
    if (Array.isArray(there)) parts[name] = [...there, ...(part as Component[])];
    else parts[name] = name === 'leftPanels' ? { ...(there as object), ...(part as object) } : part;
  }
}

/** Called for each area before the page is mounted. */
export function addFeature({
  services,
  editorParts,
  sections,
  editPanels,
  extraApps,
  commands,
  messages,
  components,
  parts = [],
}: Feature): void {
  const { dialogs, ...others } = services ?? {};
  Object.assign(neighbours, others);
  // Several areas have some, and tell by getters which of theirs is open.
  if (dialogs) Object.defineProperties(neighbours.dialogs, Object.getOwnPropertyDescriptors(dialogs));
  addParts(editorParts ?? {});
  Object.assign(features.sections, sections);
  Object.assign(features.editPanels, editPanels);
  Object.assign(features.extraApps, extraApps);
  Object.assign(features.commands, commands);
  Object.assign(features.components, components);
  if (messages) features.messages.push(messages);
  parts.forEach(addFeature);
}
