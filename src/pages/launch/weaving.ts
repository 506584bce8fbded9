const SVG = 'http://www.w3.org/2000/svg';
/** Milliseconds. The finished application waits for the weaving, so that is no longer than a quick start. */
const INTRO = 600;
const LOOP = 2600;

const [GREEN, WHITE, GREY] = ['#28be44', '#e4e6ea', '#3a3a42'];
/** The cloth on the drawing: where its first threads cross, and how far the others are from each other. */
const [LEFT, TOP] = [150, 96];
const [COLUMN, ROW] = [45, 30];
const [COLUMNS, ROWS] = [9, 5];
const GREEN_ROW = 2;

const count = (length: number) => Array.from({ length }, (_, index) => index);
const columnAt = (column: number) => LEFT + column * COLUMN;
const rowAt = (row: number) => TOP + row * ROW;

const draw = (parent: Element, d: string, color: string, width: number) => {
  const path = document.createElementNS(SVG, 'path');
  path.setAttribute('d', d);
  path.setAttribute('stroke', color);
  path.setAttribute('stroke-width', String(width));
  parent.append(path);
  return path;
};

/** A thread that is woven in: it rises and falls over the columns, as a loom lays it. */
interface Row {
  path: SVGPathElement;
  length: number;
  begins: number;
  ends: number;
  /** Every second row runs back. */
  isBack: boolean;
  /** What of the columns lies over it. */
  crossings: SVGPathElement[];
}

const createRow = (parent: Element, row: number): Row => {
  const y = rowAt(row);
  const isOver = (column: number) => (column + row) % 2 === 0;
  const waves = count(COLUMNS - 1).map(column => {
    const [middle, end] = [columnAt(column + 0.5), columnAt(column + 1)];
    return `Q${middle} ${y + (isOver(column) ? 9 : -9)} ${end} ${y}`;
  });
  const path = draw(parent, `M${LEFT} ${y}${waves.join('')}`, row === GREEN_ROW ? GREEN : WHITE, 5);
  const crossings = count(COLUMNS)
    .filter(column => !isOver(column))
    .map(column => draw(parent, `M${columnAt(column)} ${y - 9}v18`, GREY, 4));
  const time = INTRO / ROWS;
  const [begins, ends] = [row * time, (row + 1) * time];
  return { path, length: path.getTotalLength(), begins, ends, isBack: row % 2 === 1, crossings };
};

const showCrossings = ({ crossings }: Row, isWoven: boolean) => {
  for (const crossing of crossings) crossing.style.visibility = isWoven ? '' : 'hidden';
};

const easeOut = (share: number) => 1 - (1 - share) ** 3;

/** Draws as much of a row as is woven at that time, with the head at its end. */
const weaveRow = (row: Row, time: number, head: SVGCircleElement) => {
  const { path, length, begins, ends, isBack } = row;
  const share = easeOut(Math.min(1, Math.max(0, (time - begins) / (ends - begins))));
  const woven = length * share;
  showCrossings(row, share === 1);
  path.style.strokeDasharray = `${length} ${length}`;
  path.style.strokeDashoffset = String(isBack ? woven - length : length - woven);
  if (share === 0 || share === 1) return;
  const { x, y } = path.getPointAtLength(isBack ? length - woven : woven);
  head.setAttribute('cx', String(x));
  head.setAttribute('cy', String(y));
};

/** Light runs over the columns from the left to the right. */
const lightUp = (columns: SVGPathElement[], share: number) =>
  columns.forEach((column, index) => {
    const distance = Math.abs(index / (COLUMNS - 1) - share * 1.4 + 0.2);
    const strength = Math.round(Math.max(0, 1 - distance * 4) * 80);
    column.style.stroke = `color-mix(in srgb, ${GREEN} ${strength}%, ${GREY})`;
  });

/** Weaves the cloth once, then lets light run through its threads. Resolves after the time that the weaving takes. */
export const weave = (parent: Element, head: SVGCircleElement): Promise<void> => {
  const columns = count(COLUMNS).map(column =>
    draw(parent, `M${columnAt(column)} ${TOP - ROW}V${rowAt(ROWS)}`, GREY, 3),
  );
  const rows = count(ROWS).map(row => createRow(parent, row));
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    head.remove();
    return Promise.resolve();
  }

  const began = performance.now();
  const weaveOn = (now: number) => {
    if (now - began >= INTRO) return finish(now);
    for (const row of rows) weaveRow(row, now - began, head);
    requestAnimationFrame(weaveOn);
  };
  const finish = (now: number) => {
    for (const row of rows) {
      row.path.removeAttribute('style');
      showCrossings(row, true);
    }
    head.remove();
    shine(now);
  };
  const shine = (now: number) => {
    lightUp(columns, ((now - began - INTRO) % LOOP) / LOOP);
    requestAnimationFrame(shine);
  };
  requestAnimationFrame(weaveOn);
  // Not by its frames: a busy computer draws none for a while, and would hold the finished window back for them.
  return new Promise(done => setTimeout(done, INTRO));
};
