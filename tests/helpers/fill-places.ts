/**
 * Measures how exactly new content takes the place of an element on the canvas. For each of 180
 * cases (three originals, three angles, four ways to fit, five alignments) `drawOriginal` sets up
 * the place and `replace` fills it. `findWantedBox` then calculates where the content belongs and
 * `findBox` where it lies; the largest distance between their sides is the error. The helpers are
 * nested in the one function because it runs in the page, where the module's other names don't
 * exist.
 */
interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}
interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * Runs in a project's page: puts a picture and a drawing into the places of others, however these are turned, fitted and
 * masked. Tells by how many millimetres the worst of them lies wrong, and how the drawing looks there.
 */
export async function fillPlaces(): Promise<{ count: number; error: number; looks: string[] }> {
  const canvas = QCanvasManager.toolCanvas as any;
  const look = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
  /** Of what comes. */
  const size = { width: 70, height: 25 };
  // The path spans 10 to 80 across and 10 to 35 down, hence the 70 by 25 of `size`. It doesn't
  // start at 0, 0, so an offset that is not taken off shows up as an error.
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg"><path fill="#ff0000" stroke="#000" stroke-width="2" fill-rule="evenodd" d="M10 10H40V30H10ZM40 20H80V35H40Z"/></svg>';
  const paint = (width: number, height: number) => {
    const picture = Object.assign(document.createElement('canvas'), { width, height });
    picture.getContext('2d')!.fillRect(0, 0, width, height);
    return picture.toDataURL();
  };

  const photo = { type: 'BITMAP', base64: paint(40, 30), originWidth: 40, originHeight: 30 };
  // Pictures are replaced by a picture, the path by the drawing.
  const originals = [
    { record: photo, isMasked: false },
    { record: photo, isMasked: true },
    { record: { type: 'PATH', dPath: 'M0 0H40V30H0Z', fillRule: 'nonzero' }, isMasked: false },
  ];

  async function drawOriginal({ record, isMasked }: (typeof originals)[number], angle: number) {
    canvas.importDisplayJSON([{ ...look, ...record, id: 'a', x: 50, y: 60 }]);
    await canvas.getElementById('a').ready;
    if (isMasked) {
      // The circle lies within the picture and is smaller, so the place to fill differs from that
      // of the bare picture.
      canvas.importDisplayJSON([{ ...look, id: 'm', type: 'CIRCLE', x: 55, y: 65, width: 20, height: 20 }]);
      canvas.buildMask(canvas.getElementById('m'), canvas.getElementById('a'));
    }
    const all = { displayObjectsQuery: ['a'], displaysAsGroup: true, needRecordOperationLog: false };
    canvas.updateDisplayObjectsAttributes({ angle }, all);
    // Read last, after masking and turning, so that the attributes describe the place as it is to
    // be filled.
    return canvas.getBatchDisplayAttr('a');
  }

  /** Gives the elements that lie there then. */
  async function replace(isPicture: boolean, originAttr: object, attr: object): Promise<any[]> {
    const svg = new DOMParser().parseFromString(drawing, 'image/svg+xml').documentElement;
    const content = isPicture ? { base64: paint(size.width, size.height) } : { svg };
    const type = isPicture ? 'BITMAP' : 'VECTOR';
    const [answer] = await canvas.updateDynamicDisplay([
      { id: 'a', type, sourceData: { ...content, imgSize: size }, originAttr, attr },
    ]);
    // The answer holds lists of ids, which are joined, since a drawing may become several
    // elements.
    return (Object.values(answer).flat() as string[]).map(id => canvas.getElementById(id));
  }

  function findWantedBox({ x, y, width, height }: Place, fitType: string, align: string): Box {
    const [across, down] = [width / size.width, height / size.height];
    // In a place of 40 by 30 the ratios are 0.571 and 1.2: `fit` takes the smaller and gives 40 by
    // 14.29. `fill` isn't in the table, so without a scale the content is stretched to the whole
    // place.
    const scale = { fit: Math.min(across, down), fitWidth: across, fitHeight: down }[fitType];
    const filled = scale ? { width: size.width * scale, height: size.height * scale } : { width, height };
    // `free` is negative when the content is larger than the place: `fitHeight` makes it 84 wide
    // in 40, so centred it begins 22 to the left. An alignment that belongs to the other axis
    // shifts nothing.
    const shift = (free: number, end: string) => (align === 'center' ? free / 2 : align === end ? free : 0);
    const left = x + shift(width - filled.width, 'right');
    const top = y + shift(height - filled.height, 'bottom');
    return { left, top, right: left + filled.width, bottom: top + filled.height };
  }

  /** Around elements that are turned back around the middle of their place. */
  function findBox(elements: any[], angle: number, middle: { x: number; y: number }): Box {
    // Turns by the opposite angle, so that the box can be compared with one that was never turned.
    // At 90 degrees, a point 10 below the middle comes to lie 10 to its right.
    const [cos, sin] = [Math.cos((-angle * Math.PI) / 180), Math.sin((-angle * Math.PI) / 180)];
    const corners = elements.flatMap(element => {
      const { x, y, width, height } = element.getLocalBounds();
      const own = [x, x + width].flatMap(cornerX => [y, y + height].map(cornerY => ({ x: cornerX, y: cornerY })));
      return own.map(corner => {
        const point = canvas.viewport.toLocal(element.worldTransform.apply(corner));
        const [dx, dy] = [point.x - middle.x, point.y - middle.y];
        return { x: middle.x + dx * cos - dy * sin, y: middle.y + dx * sin + dy * cos };
      });
    });
    const [xs, ys] = [corners.map(corner => corner.x), corners.map(corner => corner.y)];
    return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
  }

  /** Its line in units of the drawing, whose width is that of the place. */
  function describe({ fillRule, displayStyle: { fill, stroke } }: any, { width }: Place): string {
    // Undoes the scale of the place, then divides by 72 / 25.4, the points in a millimetre. Three
    // decimals keep rounding from making two looks out of one.
    const line = (stroke.width * size.width) / width / (72 / 25.4);
    return `${fillRule} ${fill.color.toString(16)} ${line.toFixed(3)}`;
  }

  const errors: number[] = [];
  const looks = new Set<string>();
  let count = 0;
  for (const original of originals)
    for (const angle of [0, 30, 90])
      for (const fitType of ['fill', 'fit', 'fitWidth', 'fitHeight'])
        for (const align of ['left', 'right', 'top', 'bottom', 'center']) {
          count++;
          const originAttr = await drawOriginal(original, angle);
          const { groupBounds: place } = originAttr;
          const isPicture = original.record.type === 'BITMAP';
          const elements = await replace(isPicture, originAttr, { fitType, align });
          // Only with `fitWidth` is the scale surely the ratio of the widths, which `describe`
          // relies on.
          if (!isPicture && fitType === 'fitWidth') for (const element of elements) looks.add(describe(element, place));
          const wanted = findWantedBox(place, fitType, align);
          const found = findBox(elements, angle, place.center);
          for (const side of ['left', 'top', 'right', 'bottom'] as const)
            errors.push(Math.abs(found[side] - wanted[side]));
          // The next case uses the same ids again, so the canvas has to be empty by then.
          canvas.removeElements('all');
        }
  return { count, error: Math.max(...errors), looks: [...looks] };
}
