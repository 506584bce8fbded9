import type { Feature } from '@/project/feature';
import RecordButton from './record-button.vue';

/** A look at the project's steps, for developers. */
export const operationRecord: Feature = { editorParts: { afterRedo: [RecordButton] } };
