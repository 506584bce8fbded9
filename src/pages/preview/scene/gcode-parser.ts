/*
 * Turns G-code lines into moves, one at a time. Comment lines change settings and switches; other
 * lines are split into words, which set mode, place and power. parseLine only says whether there
 * is a move: the caller reads its place, power and mode from the fields before the next line
 * overwrites them. Everything told stays in force for later lines, so they have to come in the
 * file's order.
 */
import { colord, extend } from 'colord';
import names from 'colord/plugins/names';
import { GCodeWords } from './gcode-words';

// Lets settings name colours by words such as "red".
extend([names]);

export enum GCodeDrawMode {
  LINE = 0,
  POINT = 1,
  BITMAP = 2,
  /** Lines of a width in millimetres. */
  LINE2 = 3,
  ARC = 4,
}

type Register = 'x' | 'y' | 'z' | 'u';

/**
 * Settings from "# gc" comments; keys that a comment leaves out keep their value.
 */
interface GlobalConfig {
  id: number;
  /** By what the rotary axis is divided. */
  rm: number;
  size: { w: number; h: number };
  /** Which registers give the drawing's x and y. */
  keys: [Register, Register];
  type?: string | null;
  action?: string | null;
}

/**
 * Settings for the lines that follow, merged key by key. A nested record such as offset is
 * replaced as a whole, so a missing x or y in it is not taken from the earlier one.
 */
interface BlockConfig {
  rm: number;
  start: { x: number; y: number };
  offset?: { x?: number; y?: number } | null;
  origin: { x: number; y: number };
  powerFactor?: number | null;
  type?: string | null;
  action?: string | null;
  color?: string | number | null;
  crossDot?: boolean | null;
  lineWidth?: number | null;
  useOffset?: boolean | null;
  isVector?: boolean | null;
  /** Distance of the lines that fill an area, in millimetres. */
  scanPitch?: number | null;
}

/** Powers above 1000 are colours, counted from here. */
export const FIRST_COLOUR = 1001;
export const FULL_POWER = 1000;

/**
 * Gives 24 bits with red on top: "#ff0000" becomes 255 << 16 = 16711680.
 */
const colourNumber = (colour: string | number): number => {
  if (typeof colour === 'number') return colour & 0xffffff;
  const { r, g, b } = colord(colour).toRgb();
  return (r << 16) | (g << 8) | b;
};

/** Reads a job's G-code line by line and knows the state in which the machine would be. One serves one file. */
export class GCodeParser {
  /** Place in the drawing; not a number until the file has told it. */
  x = NaN;
  y = NaN;
  readonly z = 0;
  u = 0;
  i = 0;
  j = 0;
  k = 0;
  power = FULL_POWER;
  keyMapping: [Register, Register] = ['x', 'y'];
  relative = false;
  /**
   * Once set it stays, so nothing after the end mark yields a move.
   */
  parseMotionEnd = false;
  mode = GCodeDrawMode.LINE;
  lineWidth = 0;
  isClockwise = true;
  globalConfig: GlobalConfig = { id: -1, rm: 1, size: { w: 400, h: 300 }, keys: ['x', 'y'] };
  blockConfig: BlockConfig = {
    rm: 1,
    start: { x: 0, y: 0 },
    offset: { x: 0, y: 0 },
    origin: { x: 0, y: 0 },
    powerFactor: 1,
    crossDot: false,
    lineWidth: 0,
    useOffset: false,
    isVector: false,
  };
  /**
   * Shared by knife stretches and hidden previews. Lines met meanwhile are not read at all, so
   * they change neither the axes nor the power.
   */
  ignore = false;
  /**
   * While true, the rest of a line after its # is read as G-code.
   */
  replaceHash = false;
  gCmd = '0';
  inBreakPoint = false;

  private readonly words = new GCodeWords();
  /** What the machine's axes were told, apart from where that lies in the drawing. */
  private readonly registers: Record<Register, number> = { x: NaN, y: NaN, z: 0, u: 0 };
  /** Which of them the last line was for. */
  private readonly told: Record<Register, boolean> = { x: false, y: false, z: false, u: false };
  /**
   * Kept before the sign is changed, since a line may tell only one axis: after X5 a mirrored x is
   * -5, and a later Y6 starts from 5 again instead of turning -5 back.
   */
  private readonly place = { x: NaN, y: NaN };
  private blockColour?: number;

  get point(): [number, number, number] {
    return [this.x, this.y, this.z];
  }
  get gcmd(): number {
    return Number(this.gCmd);
  }
  get arcCenter(): { i: number; j: number; k: number } {
    return { i: this.i, j: this.j, k: this.k };
  }

  /** 0 to 1000 is a grey, more a colour. */
  get curPower(): number {
    // Tested first, so that moves without power get no colour. A block's colour outweighs
    // isVector, and only plain greys are divided by the factor, whose sign doesn't count.
    if (this.power === 0) return 0;
    if (this.blockColour !== undefined) return this.blockColour + FIRST_COLOUR;
    if (this.blockConfig.isVector) return FIRST_COLOUR;
    return this.power / Math.abs(this.blockConfig.powerFactor ?? 1);
  }

  /** True when the line yields a move to draw. */
  parseLine(text: string): boolean {
    // 35 is the code of #. The comment is read before replaceHash is looked at, so a line that
    // ends a preview already counts as a comment.
    if (text.charCodeAt(0) === 35) {
      this.readComment(text);
      if (!this.replaceHash) return false;
      text = text.slice(1);
    }
    if (this.ignore || this.parseMotionEnd) return false;
    const { words } = this;
    words.read(text);
    const { command } = words;
    if (command === '90') this.relative = false;
    else if (command === '91') this.relative = true;
    // Other commands leave power and place alone, even if they carry an S.
    if (command !== '0' && command !== '1' && command !== '2' && command !== '3' && command !== '25') return false;

    this.gCmd = command;
    this.readMode(command);
    this.readPlace();
    // Moves within a break point are still yielded, but without power; it stays 0 afterwards until
    // a line tells S or V.
    if (this.inBreakPoint) this.power = 0;
    else if (words.mentions('S')) this.power = words.has('S') ? words.get('S') : this.power;
    else if (words.mentions('V')) this.power = FULL_POWER;
    // An axis told alone is remembered: G1 X5 yields nothing, and G1 Y7 after it yields 5, 7.
    return !Number.isNaN(this.x) && !Number.isNaN(this.y);
  }

  private readMode(command: string): void {
    const { words } = this;
    const { lineWidth } = this.blockConfig;
    // Outweighs the command. Arcs are then not read, so i, j, k and isClockwise keep what an
    // earlier arc gave them.
    if (lineWidth && lineWidth > 0) {
      this.mode = GCodeDrawMode.LINE2;
      this.lineWidth = lineWidth;
    } else if (command === '25') this.mode = GCodeDrawMode.POINT;
    else if (command === '2' || command === '3') {
      this.mode = GCodeDrawMode.ARC;
      // Here G3 is the clockwise one, as the arc is seen in the drawing, where y grows downwards.
      this.isClockwise = command === '3';
      [this.i, this.j, this.k] = [words.get('I'), words.get('J'), words.get('K')];
    } else this.mode = GCodeDrawMode.LINE;
  }

  private readPlace(): void {
    // Without an axis the place stays, so G1 S0 yields a move to where it already is.
    if (!this.readRegisters()) return;
    const { told, place, blockConfig } = this;
    const [keyX, keyY] = this.keyMapping;
    const { x: offsetX = 0, y: offsetY = 0 } = (blockConfig.useOffset && blockConfig.offset) || {};
    // A rotary axis counts even when the line doesn't tell it, because its register starts at 0;
    // other axes keep their last place.
    if (keyX !== 'x' && blockConfig.crossDot) place.x = this.crossedX(keyX, offsetX);
    else if (told[keyX] || keyX === 'u') place.x = this.valueOf(keyX) + offsetX;
    if (told[keyY] || keyY === 'u') place.y = this.valueOf(keyY) + offsetY;

    const { id } = this.globalConfig;
    // Ids 1 and 2 drop the sign of both axes, 6 turns x over, and the others leave the place as it
    // is.
    const isPositive = id === 1 || id === 2;
    const isMirrored = id === 6;
    this.x = isPositive ? Math.abs(place.x) : isMirrored ? -place.x : place.x;
    this.y = isPositive ? Math.abs(place.y) : place.y;
  }

  /** False when the line tells no axis where to go. */
  private readRegisters(): boolean {
    const { words, registers, told, relative } = this;
    told.x = words.has('X');
    told.y = words.has('Y');
    told.u = words.has('U');
    // Relative to an axis that was never told, the sum is still not a number; only u, which starts
    // at 0, can begin with a relative value.
    if (told.x) registers.x = words.get('X') + (relative ? registers.x : 0);
    if (told.y) registers.y = words.get('Y') + (relative ? registers.y : 0);
    if (told.u) registers.u = words.get('U') + (relative ? registers.u : 0);
    this.u = registers.u;
    return told.x || told.y || told.u;
  }

  private valueOf(key: Register): number {
    // Only the rotary axis is divided: U10 with rm 2 lies at 5.
    return key === 'u' ? this.registers.u / this.globalConfig.rm : this.registers[key];
  }

  /** The ways of the rotary axis and of the head add up, unless a line tells of one alone. */
  private crossedX(key: Register, offset: number): number {
    const { told, registers, place, blockConfig, globalConfig } = this;
    const isAlone = Number(told.x) + Number(told.y) + Number(told.u) === 1;
    // X alone gives the head's place as told, without offset or start; U or Y alone leaves x where
    // it was.
    if (isAlone) return told.x ? registers.x : place.x;
    // U3 and X1 with start 0 and offset 10 make 3 + 1 - 0 + 10 = 14.
    return registers[key] / globalConfig.rm + registers.x - blockConfig.start.x + (told[key] ? offset : 0);
  }

  private readComment(text: string): void {
    if (text.startsWith('# gc')) {
      const config = this.readRecord<Partial<GlobalConfig>>(text, '# gc=');
      if (!config) return;
      Object.assign(this.globalConfig, config);
      // The same record also goes into the block's settings, so a colour or offset given here
      // takes effect too.
      this.changeBlock(config as Partial<BlockConfig>);
      if (this.globalConfig.keys) this.keyMapping = this.globalConfig.keys;
      // Lines of another type leave the switch as it is, so only a knife line ends a knife stretch
      // here.
      if (config.type === 'knife') this.ignore = config.action === 'start';
    } else if (text.startsWith('# blockConfig')) {
      this.changeBlock(this.readRecord<Partial<BlockConfig>>(text, '# blockConfig='));
    } else if (text.startsWith('# breakPoint')) this.inBreakPoint = text.includes('Start');
    else if (text.startsWith('#preview')) {
      const config = this.readRecord<{ show?: boolean; action?: string }>(text, '#preview=');
      if (!config) return;
      if (config.show === true) this.replaceHash = config.action === 'start';
      // Any preview setting that doesn't hide also ends the hiding, whatever its action.
      this.ignore = config.show === false;
    } else if (text.startsWith('# END')) this.parseMotionEnd = true;
  }

  private changeBlock(changes: Partial<BlockConfig> | undefined): void {
    // Assigning undefined changes nothing, so an unreadable comment keeps the settings.
    Object.assign(this.blockConfig, changes);
    const { color } = this.blockConfig;
    // 0 is a colour, black, while null takes the colour away.
    this.blockColour = color || color === 0 ? colourNumber(color) : undefined;
  }

  private readRecord<Config>(text: string, name: string): Config | undefined {
    try {
      // Without the exact name in front, the text stays whole and fails as JSON, which is reported
      // and otherwise passed over.
      const record = JSON.parse(text.replace(name, '')) as unknown;
      return record && typeof record === 'object' ? (record as Config) : undefined;
    } catch (error) {
      console.error('=> G-code settings', error);
    }
  }
}
