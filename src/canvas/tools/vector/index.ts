/** Drawing and editing paths by their anchors. The mode manager enters it as VECTOR_EDITOR. */
export { VectorEditMode } from './vector-edit-mode';
export { VectorPlugin, type VectorEditOptions } from './vector-plugin';
