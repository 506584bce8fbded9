import { groupBy } from 'lodash-es';
import { differ, Measure, type Place, type Spread } from './spread';

/** A stretch on which the beam was on. */
export interface Burn {
  /** Of the element that it belongs to. */
  id: string;
  from: Place;
  to: Place;
  power: number;
  speed: number;
  /** Holds a part in its sheet. */
  isHolding: boolean;
}

/** Reads a job as any machine does; what turns below the head is unrolled. */
export function readBurns(gcode: string): Burn[] {
  const burns: Burn[] = [];
  let [x, y, power, speed, motion] = [0, 0, 0, 0, 0];
  let [isRelative, isHolding] = [false, false];
  let id = '';
  let degrees = 1;
  for (const line of gcode.split('\n')) {
    const [, axes] = /^# gc=(.*)/.exec(line) ?? [];
    if (axes) ({ rm: degrees } = JSON.parse(axes) as { rm: number });
    const [, settings] = /^# blockConfig=(.*)/.exec(line) ?? [];
    if (settings) ({ displayId: id = id } = JSON.parse(settings) as { displayId?: string });
    if (line.startsWith('# breakPoint')) isHolding = line.includes('Start');
    if (line.startsWith('#')) continue;
    const from: Place = [x, y];
    for (const [, letter, digits] of line.matchAll(/([A-Z])(-?[\d.]+)/g)) {
      const value = Number(digits);
      if (letter === 'G' && value < 4) motion = value;
      else if (letter === 'G') isRelative = value === 91;
      else if (letter === 'X') x = isRelative ? x + value : value;
      else if (letter === 'Y') y = isRelative ? y + value : value;
      else if (letter === 'U') y = isRelative ? y + value / degrees : value / degrees;
      else if (letter === 'S') power = value;
      else if (letter === 'F') speed = value;
    }
    const isMoved = x !== from[0] || y !== from[1];
    if (motion && power && isMoved) burns.push({ id, from, to: [x, y], power, speed, isHolding });
  }
  return burns;
}

/** The same for equal pieces, in whatever order and direction they are made. */
export function totalsOf(burns: readonly Burn[]): Record<string, Spread> {
  const groups = groupBy(burns, ({ power, speed }) => `what burns with ${power} at ${speed}`);
  return Object.fromEntries(
    Object.entries(groups).map(([name, group]) => {
      const measure = new Measure();
      for (const { from, to } of group) measure.add(from, to);
      return [name, measure.spread];
    }),
  );
}

/** Turned areas have other scan lines. */
const SHARE = 0.04;

export function compareTotals(
  now: Record<string, Spread>,
  before: Record<string, Spread>,
  makes: 'the same' | 'moved' | number,
): string[] {
  const names = [...new Set([...Object.keys(now), ...Object.keys(before)])];
  return names.flatMap(name => {
    if (!now[name] || !before[name]) return `${name} ${now[name] ? 'is new' : 'is missing'}`;
    if (makes === 'the same') {
      const fault = differ(now[name], before[name], 0.01, 0.12);
      return fault ? `${name}: ${fault}` : [];
    }
    const count = now[name].amount / before[name].amount;
    const wanted = makes === 'moved' ? 1 : makes;
    return Math.abs(count / wanted - 1) > SHARE ? `${name} is made ${count.toFixed(2)} times, not ${wanted}` : [];
  });
}
