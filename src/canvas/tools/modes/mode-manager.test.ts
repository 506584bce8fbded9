import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { ToolCanvas } from '../../contracts';
import { EditMode } from './edit-mode';
import { ModeManager } from './mode-manager';
import { SUB_EDIT_MODE_TABLE } from './mode-table';

const rows = { ...SUB_EDIT_MODE_TABLE };
let log: string[];

class Probe extends EditMode {
  override startMode = (options?: object) => void log.push(`${this.name} start ${JSON.stringify(options)}`);
  override updateMode = () => void log.push(`${this.name} update`);
  override endMode = (options?: object) => void log.push(`${this.name} end ${JSON.stringify(options)}`);
  override getCurModeEditDisplayId = () => `${this.name}-element`;
}

function manager(): ModeManager {
  let id = 0;
  const modes = new ModeManager({ recordId: () => `r${id++}` } as ToolCanvas);
  modes.on('MESSAGE_TO_MAIN', ({ eventName }) => log.push(`main ${eventName}`));
  modes.on('SUB_EDIT_MODE_CHANGED', ({ prev, next, phase, actionTag }) =>
    log.push(`${phase} ${prev.subEditMode}${prev.editorDisplay ?? ''}>${next.subEditMode} ${actionTag}`),
  );
  modes.on('EDIT_MODE_CHANGED', ({ phase, next }) => log.push(`${phase} tool ${next.editMode}`));
  modes.on('MODE_CHANGE', ({ mode, subMode }) => log.push(`change ${mode} ${subMode}`));
  return modes;
}

describe('ModeManager', () => {
  beforeEach(() => {
    log = [];
    SUB_EDIT_MODE_TABLE.VECTOR_EDITOR = { mode: Probe, noAutoFinishModes: new Set(['SELECT', 'PEN']) };
    SUB_EDIT_MODE_TABLE.TEXT_EDIT = { mode: Probe, persistent: true };
  });
  afterEach(() => void Object.assign(SUB_EDIT_MODE_TABLE, rows));

  it('tells of a tool before, after and as a whole, and not when it stays', () => {
    const modes = manager();
    modes.curMode = 'SELECT';
    modes.curMode = 'SELECT';
    expect(log).toEqual(['before tool SELECT', 'after tool SELECT', 'change SELECT undefined']);
  });

  it('leaves one mode before it enters the next, in one step', () => {
    const modes = manager();
    modes.updateSubEditMode('VECTOR_EDITOR', { mode: 'ADD' });
    log = [];
    modes.updateSubEditMode('TEXT_EDIT', { willRecord: false, id: 1 });
    expect(log).toEqual([
      'before VECTOR_EDITORVECTOR_EDITOR-element>TEXT_EDIT r1',
      'VECTOR_EDITOR end {"willRecord":false}',
      'after VECTOR_EDITORVECTOR_EDITOR-element>TEXT_EDIT r1',
      'before VECTOR_EDITOR>TEXT_EDIT r1',
      'TEXT_EDIT start {"willRecord":false,"id":1}',
      'after VECTOR_EDITOR>TEXT_EDIT r1',
      'change undefined TEXT_EDIT',
    ]);
  });

  it('keeps the objects of persistent modes only', () => {
    const modes = manager();
    const enter = (name: string) => {
      modes.updateSubEditMode(name);
      const mode = modes.curSubEditMode;
      modes.updateSubEditMode();
      return mode;
    };
    expect(enter('TEXT_EDIT')).toBe(enter('TEXT_EDIT'));
    expect(enter('VECTOR_EDITOR')).not.toBe(enter('VECTOR_EDITOR'));
  });

  it('lets a mode change the tool and ask the canvas, once each', () => {
    const modes = manager();
    modes.updateSubEditMode('TEXT_EDIT');
    modes.updateSubEditMode();
    modes.updateSubEditMode('TEXT_EDIT');
    log = [];
    (modes.curSubEditMode as Probe).onUpdateNormalMode('PEN');
    modes.curSubEditMode!.emit('MESSAGE_TO_MANAGER', { eventName: 'SELECT' });
    expect(log).toEqual(['before tool PEN', 'after tool PEN', 'change PEN TEXT_EDIT', 'main SELECT']);
  });

  it.each([
    ['VECTOR_EDITOR', 'SELECT', false],
    ['VECTOR_EDITOR', 'RECT', true],
    ['TEXT_EDIT', 'SELECT', true],
    [undefined, 'RECT', true],
  ])('%s ends when the tool becomes %s: %s', (subMode, tool, ends) => {
    const modes = manager();
    modes.updateSubEditMode(subMode);
    expect(modes.willFinishWhenEditModeChange(tool)).toBe(ends);
  });
});
