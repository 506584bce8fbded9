export { GuidelineSnapper, type SnapperOptions } from './guideline-snapper';
export type { SnapItem } from './snap-targets';
export {
  AxisAdsorptionSnapper,
  NormalGuidelineSnapper,
  TangentLineSnapper,
  VectorEditorSnapper,
} from './snapper-kinds';
