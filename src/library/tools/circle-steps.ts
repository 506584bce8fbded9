export interface CircleSteps {
  start: number;
  end: number;
  step: number;
  copies: number;
}

/** Keeps the end one step behind the last copy: what the user has just set stays, another value follows it. */
export function followSteps<Params extends CircleSteps>(params: Params, changed: keyof Params): Params {
  const copies = Math.max(1, Math.trunc(params.copies));
  if (changed === 'start' || changed === 'step') return { ...params, end: params.start + params.step * copies };
  if (changed === 'end' || changed === 'copies') return { ...params, step: (params.end - params.start) / copies };
  return params;
}
