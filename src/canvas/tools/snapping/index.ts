export { GuidelineSnapper } from './guideline-snapper';
export { type SnapItem, type SnapperOptions } from './guide-targets';
export {
  AxisAdsorptionSnapper,
  NormalGuidelineSnapper,
  TangentLineSnapper,
  VectorEditorSnapper,
} from './snapper-kinds';
