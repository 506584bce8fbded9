const SVG = 'http://www.w3.org/2000/svg';
/** The finished application waits for it, so it is no longer than a quick start. */
const INTRO = 600;
const LOOP = 2600;

interface Thread {
  path: SVGPathElement;
  length: number;
  begins: number;
  ends: number;
}

/** Rows that rise and fall over the columns, as a loom lays them. */
const weft = (row: number) => {
  const y = 96 + row * 30;
  const lift = row % 2 === 0 ? 9 : -9;
  const waves = Array.from({ length: 8 }, (_, column) => {
    const x = 150 + column * 45;
    return `Q${x + 22.5} ${y + (column % 2 === 0 ? lift : -lift)} ${x + 45} ${y}`;
  });
  return `M150 ${y}${waves.join('')}`;
};

const warp = (column: number) => `M${150 + column * 45} 66V246`;

const ease = (share: number) => 1 - (1 - share) ** 3;

const draw = (parent: Element, d: string, color: string, width: number) => {
  const path = document.createElementNS(SVG, 'path');
  path.setAttribute('d', d);
  path.setAttribute('stroke', color);
  path.setAttribute('stroke-width', String(width));
  parent.append(path);
  return path;
};

/** Weaves the cloth once, then lets light run through its threads. Resolves after the time that the weaving takes. */
export const weave = (parent: Element, head: SVGCircleElement): Promise<void> => {
  const columns = Array.from({ length: 9 }, (_, column) => draw(parent, warp(column), '#3a3a42', 3));
  const rows = Array.from({ length: 5 }, (_, row) => {
    const path = draw(parent, weft(row), row === 2 ? '#28be44' : '#e4e6ea', 5);
    const share = INTRO / 5;
    return { path, length: path.getTotalLength(), begins: row * share, ends: (row + 1) * share };
  });

  // Every second column lies over the row instead of under it.
  const crossings = rows.map((_, row) =>
    Array.from({ length: 9 }, (_, column) => column)
      .filter(column => (column + row) % 2 === 1)
      .map(column => draw(parent, `M${150 + column * 45} ${87 + row * 30}v18`, '#3a3a42', 4)),
  );
  const reveal = (row: number, isWoven: boolean) =>
    crossings[row].forEach(crossing => (crossing.style.visibility = isWoven ? '' : 'hidden'));

  const show = ({ path, length, begins, ends }: Thread, index: number, time: number) => {
    const share = ease(Math.min(1, Math.max(0, (time - begins) / (ends - begins))));
    const hidden = length * (1 - share);
    reveal(index, share === 1);
    path.style.strokeDasharray = `${length} ${length}`;
    // Every second row runs back.
    path.style.strokeDashoffset = String(index % 2 === 0 ? hidden : -hidden);
    if (share > 0 && share < 1) {
      const { x, y } = path.getPointAtLength(index % 2 === 0 ? length * share : length * (1 - share));
      head.setAttribute('cx', String(x));
      head.setAttribute('cy', String(y));
    }
  };

  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    head.remove();
    return Promise.resolve();
  }

  const began = performance.now();
  let whole = false;
  const frame = (now: number) => {
    const time = now - began;
    if (time < INTRO) rows.forEach((row, index) => show(row, index, time));
    else {
      if (!whole) {
        whole = true;
        rows.forEach(({ path }, row) => {
          path.removeAttribute('style');
          reveal(row, true);
        });
        head.remove();
      }
      const light = ((time - INTRO) % LOOP) / LOOP;
      columns.forEach((column, index) => {
        const distance = Math.abs(index / 8 - light * 1.4 + 0.2);
        const color = `color-mix(in srgb, #28be44 ${Math.round(Math.max(0, 1 - distance * 4) * 80)}%, #3a3a42)`;
        column.style.stroke = color;
      });
    }
    requestAnimationFrame(frame);
  };
  requestAnimationFrame(frame);
  // Not by its frames: a busy computer draws none for a while, and would hold the finished window back for them.
  return new Promise(done => setTimeout(done, INTRO));
};
