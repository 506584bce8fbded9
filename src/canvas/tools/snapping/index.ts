export { GuidelineSnapper, type SnapItem, type SnapperOptions } from './guideline-snapper';
export {
  AxisAdsorptionSnapper,
  NormalGuidelineSnapper,
  TangentLineSnapper,
  VectorEditorSnapper,
} from './snapper-kinds';
