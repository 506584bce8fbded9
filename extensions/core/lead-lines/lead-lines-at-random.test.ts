// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import type { VectorPlugin } from '@/canvas/tools/vector/vector-plugin';
import { TangentLineType } from '@/protocol/lead-lines';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { linesOf } from './element-lines';
import { LeadLines } from './lead-line-service';

afterEach(() => document.body.replaceChildren());

/** Holes of 12 mm, so far apart that each is known by its place, and the part around them. */
const PITCH = 30;
const holeAt = (index: number) => `M${PITCH * index} 20h12v12h-12Z`;
const nameOf = ({ x, y }: { x: number; y: number }) => (y < 12.5 || y > 46 ? 0 : Math.round((x - 6) / PITCH));

async function openPart(random: Random) {
  document.body.replaceChildren();
  const { canvas } = openCanvas({ vectorEditorConfig: { enable: true } });
  const holes = Array.from({ length: 2 + random.below(4) }, (_, i) => i + 1);
  const dPath = `M5 5H${PITCH * (holes.length + 1)}V60H5Z${holes.map(holeAt).join('')}`;
  const { id } = canvas.addPathToViewport(dPath, '#fe0002', '#fe0002')!;
  const lines = new LeadLines(() => canvas, vi.fn());
  await lines.generateAuto([id], { tangentLineType: TangentLineType.OUTSIDE, length: 1 });
  canvas.updateInitLog();
  const element = () => canvas.getElementById(id)!;
  const names = new Map(linesOf(element()).map((line, ring) => [line.id, ring]));
  return { canvas, lines, id, element, names };
}
type Part = Awaited<ReturnType<typeof openPart>>;

/** So little that no outline comes to where another one was. */
const away = (random: Random) => ({ x: random.between(-0.5, 0.5), y: random.between(-0.5, 0.5) });

const DEEDS: ((part: Part, random: Random, removes: boolean) => void)[] = [
  ({ canvas, id }, random, removes) => {
    canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: id });
    canvas.selected = [random.pick(canvas.getSelectionActiveTargets())];
    if (removes) canvas.removeSelected();
    else canvas.translateSelected(away(random));
  },
  ({ canvas, id }, random, removes) => {
    canvas.updateSubEditMode('VECTOR_EDITOR', { display: id });
    const { path, vectorOperator } = canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
    const nodes = [...random.pick(path.pointLinkList)].map(({ value }) => value.id);
    vectorOperator.select(removes ? nodes : [random.pick(nodes)]);
    if (removes) canvas.removeSelected();
    else canvas.translateSelected(away(random));
  },
];

it('keeps each lead line with its outline, whatever is done to them, undone and done again', () =>
  inRandomRounds({ rounds: 40 }, async random => {
    const part = await openPart(random);
    const { canvas, element, lines, id, names } = part;
    const countContours = () => [...element().toPathData().iterateContours()].length;
    for (let step = 0; step < 14; step++) {
      if (random.chance(0.35))
        for (let i = random.below(3); i >= 0; i--) canvas[random.pick(['undo', 'redo'] as const)]();
      else if (canvas.subEditMode) canvas.finishCurMode();
      else {
        random.pick(DEEDS)(part, random, random.chance() && countContours() > 2);
        if (random.chance(0.8)) canvas.finishCurMode();
      }
      if (canvas.subEditMode) continue;
      const drawn = lines.drawnLines(id).map(line => nameOf(line.at(-1)!));
      expect(drawn).toEqual(linesOf(element()).map(line => names.get(line.id)));
      expect(drawn).toHaveLength(countContours());
    }
  }));
