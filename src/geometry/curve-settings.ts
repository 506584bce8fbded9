export interface CurveSettingValues {
  adaptive: boolean;
  maxLength: number;
  minSegments: number;
  maxSegments: number;
  epsilon: number;
}

export interface CurveSettingsOptions extends Partial<CurveSettingValues> {
  scale?: number;
  defaultSegments?: number;
}

/** The page's curve quality; settings made afterwards start from it. */
export const graphicsCurveSettings: CurveSettingValues = {
  adaptive: true,
  maxLength: 10,
  minSegments: 50,
  maxSegments: 2048,
  epsilon: 0.0001,
};

/** Lengths of pieces that stay within a hundredth of a millimetre of their curve, whatever the page's quality. */
const EXACT_LENGTH = 0.5;

/** For points that are processed further instead of only looked at; `scale` is how large a unit of the path is, in mm. */
export function exactCurves(scale = 1): CurveSettingsOptions {
  return { maxLength: EXACT_LENGTH / (scale || 1) };
}

/** Chooses how many segments a curve gets. */
export class CurveSettings {
  adaptive: boolean;
  minSegments: number;
  maxSegments: number;
  epsilon: number;
  /** Above 1 the curves get finer: hit tests pass the zoom. */
  scale: number;
  defaultSegments: number;
  private rawMaxLength: number;

  constructor(options?: CurveSettingsOptions | null) {
    this.adaptive = options?.adaptive ?? graphicsCurveSettings.adaptive;
    this.minSegments = options?.minSegments ?? graphicsCurveSettings.minSegments;
    this.maxSegments = options?.maxSegments ?? graphicsCurveSettings.maxSegments;
    this.epsilon = options?.epsilon ?? graphicsCurveSettings.epsilon;
    this.rawMaxLength = options?.maxLength ?? graphicsCurveSettings.maxLength;
    this.scale = options?.scale ?? 1;
    this.defaultSegments = options?.defaultSegments ?? 20;
  }

  get maxLength(): number {
    return this.rawMaxLength / this.scale;
  }

  set maxLength(value: number) {
    this.rawMaxLength = value;
  }

  _segmentsCount(length: number, fallback = this.defaultSegments): number {
    if (!this.adaptive || !length || Number.isNaN(length)) return fallback;
    const count = Math.ceil(length / this.maxLength);
    if (count < this.minSegments) return this.minSegments;
    return count > this.maxSegments ? this.maxSegments : count;
  }
}

export type CurveQualityValues = Pick<CurveSettingValues, 'maxLength' | 'minSegments' | 'maxSegments'>;

export function getGraphicsCurveSetting(settings: CurveQualityValues = graphicsCurveSettings): CurveQualityValues {
  const { maxLength, minSegments, maxSegments } = settings;
  return { maxLength, minSegments, maxSegments };
}

/** Takes over each value that is a finite number above 0. */
export function setGraphicsCurvesSetting(
  values: Partial<CurveQualityValues> | null | undefined,
  settings: CurveQualityValues = graphicsCurveSettings,
): void {
  for (const key of ['maxLength', 'minSegments', 'maxSegments'] as const) {
    const value = values?.[key];
    if (typeof value === 'number' && Number.isFinite(value) && value > 0) settings[key] = value;
  }
}

/** Runs `fn` with another curve quality in force. */
export function withCurveSetting<T>(
  fn: () => T,
  values: Partial<CurveQualityValues> | null | undefined,
  settings: CurveQualityValues = graphicsCurveSettings,
): T | undefined {
  if (!values) return undefined;
  const saved = getGraphicsCurveSetting(settings);
  try {
    setGraphicsCurvesSetting(values, settings);
    return fn();
  } catch (error) {
    console.error(error);
    return undefined;
  } finally {
    Object.assign(settings, saved);
  }
}
