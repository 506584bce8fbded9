/*
 * Feeds short jobs to a parser and compares the moves they yield: their places, powers and drawing
 * modes, and which stretches are left out. Settings in comments act on the lines after them, so
 * the order within each job matters. The last group checks the line reader by itself, with texts
 * cut at awkward bytes and a replaced fetch.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { GCodeLineReader } from './gcode-line-reader';
import { GCodeDrawMode, GCodeParser } from './gcode-parser';

const read = (...lines: string[]) => {
  const parser = new GCodeParser();
  // Place and power are copied right after each line, because the next one overwrites them in the
  // parser.
  const moves = lines.flatMap(line => (parser.parseLine(line) ? [[parser.x, parser.y, parser.curPower]] : []));
  return { parser, moves };
};
const places = (...lines: string[]) => read(...lines).moves.map(([x, y]) => [x, y]);

it('yields moves once both axes are known', () => {
  expect(places('G1 X5', 'G1 Y7')).toEqual([[5, 7]]);
  // Neither a leading zero nor a missing command is accepted, and M3 moves nothing, so only the
  // last line counts.
  expect(places('G01 X1 Y1', 'G00 X1 Y1', 'X5 Y5', 'M3 S500', 'G1 X1 Y1')).toEqual([[1, 1]]);
  // Words need no blanks between them, and of two Y values 3.25 counts.
  expect(places('G1X-.5Y+3Y3.25', 'G1X5.Y.125')).toEqual([
    [-0.5, 3.25],
    [5, 0.125],
  ]);
  // The first relative line has no place to start from and yields nothing; the last adds 5 to x
  // and keeps y.
  expect(places('G91', 'G1 X5 Y5', 'G90', 'G1 X1 Y1', 'G91', 'G1 X5')).toEqual([
    [1, 1],
    [6, 1],
  ]);
});

// E sets the power like S, V alone means full power, and S outweighs V. Colours start at 1001, but
// power 0 stays 0 under any of them. Taking the colour away brings back the 5 told before, and a
// factor of -10 turns 500 into 50.
it.each([
  [
    ['G1 X1 Y1 E200', 'G1 X2 Y2 V1', 'G1 X3 Y3 S0 V1'],
    [200, 1000, 0],
  ],
  [
    ['# breakPoint Start', 'G1 X1 Y1 S800', 'G1 X2 Y1', '# breakPoint End', 'G1 X3 S800'],
    [0, 0, 800],
  ],
  [
    ['# blockConfig={"color":"#ff0000"}', 'G1 X1 Y1 S5', 'G1 X2 S0'],
    [1001 + 0xff0000, 0],
  ],
  [
    ['# blockConfig={"color":"red"}', 'G1 X1 Y1 S5', '# blockConfig={"color":null}', 'G1 X2'],
    [1001 + 0xff0000, 5],
  ],
  [
    ['# blockConfig={"isVector":true}', 'G1 X1 Y1 S5', 'G1 X2 S0'],
    [1001, 0],
  ],
  [['# blockConfig={"powerFactor":-10}', 'G1 X1 Y1 S500'], [50]],
])('reads the power: %j', (lines, powers) => {
  expect(read(...lines).moves.map(move => move[2])).toEqual(powers);
});

// With both axes told, the crossed place is 3 + 1 + 10 = 14; U alone then leaves it there. The
// offset is added to what the axes were told, not to the last place: x goes 1, 2, 3 and is drawn
// at 11, 12, 13.
it.each([
  ['a rotary axis', ['# gc={"keys":["u","y"],"rm":2}', 'G1 U10 Y3'], [5, 3]],
  ['a mirrored axis, which stays on its side', ['# gc={"id":6}', 'G1 X5 Y5', 'G1 Y6', 'G1 Y7'], [-5, 7]],
  ['positive places only', ['# gc={"id":1}', 'G1 X-5 Y-3'], [5, 3]],
  [
    'a rotary axis that goes on alone, without another offset',
    [
      '# gc={"keys":["u","y"]}',
      '# blockConfig={"crossDot":true,"useOffset":true,"offset":{"x":10}}',
      'G1 X1 Y2 U3',
      'G1 U4',
      'G1 U5',
    ],
    [14, 2],
  ],
  ['an offset, once', [offset(10, 20), 'G1 X1 Y1', 'G91', 'G1 X1', 'G1 X1 Y1'], [13, 22]],
] as const)('places %s', (_, lines, place) => {
  expect(places(...lines).at(-1)).toEqual(place);
});

/**
 * Declared as a function because the table above calls it before this line is reached.
 */
function offset(x: number, y: number): string {
  return `# blockConfig={"useOffset":true,"offset":{"x":${x},"y":${y}}}`;
}

it('tells arcs, dots and wide lines apart', () => {
  const { parser } = read('G1 X0 Y0');
  parser.parseLine('G2 X10 Y0 I5 J0');
  expect(parser).toMatchObject({ mode: GCodeDrawMode.ARC, isClockwise: false, arcCenter: { i: 5, j: 0, k: 0 } });
  parser.parseLine('G3 X10 Y0 I5');
  expect(parser).toMatchObject({ isClockwise: true, arcCenter: { i: 5, j: 0 } });
  parser.parseLine('G25 X1');
  expect(parser.mode).toBe(GCodeDrawMode.POINT);
  // A line width outweighs the arc: G2 is then drawn as a wide line and its I7 is not read, so i
  // stays 5.
  parser.parseLine('# blockConfig={"lineWidth":0.2}');
  parser.parseLine('G2 X10 Y0 I7 J0');
  expect(parser).toMatchObject({ mode: GCodeDrawMode.LINE2, lineWidth: 0.2, i: 5 });
});

it('shows and hides stretches, and ends where the job ends', () => {
  // The remark that starts like a setting is no JSON; it is reported once and the job goes on.
  vi.spyOn(console, 'error').mockReturnValue();
  const lines = [
    'G1 X0 Y0',
    '#preview={"show":true,"action":"start"}',
    '#G1 X2 Y2',
    '#preview={"show":true,"action":"end"}',
    '#G1 X9 Y9',
    '#preview={"show":false}',
    'G1 X3 Y3',
    '#preview={"show":true}',
    '# gc={"type":"knife","action":"start"}',
    'G1 X4 Y4',
    '# gc={"type":"knife","action":"end"}',
    '# gc remarks are no settings',
    'G1 X5 Y5',
    '# END',
    'G1 X6 Y6',
  ];
  expect(places(...lines)).toEqual([
    [0, 0],
    [2, 2],
    [5, 5],
  ]);
  expect(console.error).toHaveBeenCalledOnce();
});

describe('lines', () => {
  afterEach(() => vi.unstubAllGlobals());
  const read = async (source: string | File) => {
    const lines: string[] = [];
    // Stored by index, so a wrong number would leave a gap or overwrite a line.
    await new GCodeLineReader().read(source, (text, index) => (lines[index] = text));
    return lines;
  };

  it('come whole, however the text is cut', async () => {
    // The é takes bytes 3 and 4, so the cut after four bytes goes through it; in the file below,
    // the border at 2 ** 21 does the same.
    const bytes = new TextEncoder().encode('G1 é\n\nG2');
    const parts = [bytes.slice(0, 4), bytes.slice(4)];
    const body = new ReadableStream({
      pull: control => (parts.length ? control.enqueue(parts.shift()) : control.close()),
    });
    vi.stubGlobal('fetch', async () => new Response(body));
    expect(await read('http://a')).toEqual(['G1 é', '', 'G2']);
    expect(await read(new File([`${'x'.repeat(2 ** 21 - 1)}é\nb`], 'a'))).toEqual([`${'x'.repeat(2 ** 21 - 1)}é`, 'b']);
    expect(await read(new File([], 'a'))).toEqual([]);
  });

  it('are never those of an error page', async () => {
    // The body would pass as G-code, so only the status can tell it apart.
    vi.stubGlobal('fetch', async () => new Response('G1 X1 Y1', { status: 404 }));
    await expect(read('http://a')).rejects.toThrow('Network error: 404');
    await expect(read(5 as never)).rejects.toThrow('file is not a File or a string.');
  });
});
