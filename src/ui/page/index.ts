/*
 * Importing this has effects: styles load in this order, later ones winning ties, and the icon
 * sprite is placed.
 */
import '../base.css';
import '../form/form.css';
import '../inputs/controls.css';
import '../modal/modal.css';
import '../widgets/widgets.css';
import './edit-panel.css';
import { placeIconSprite } from '../icons';

export { localization } from '@/texts';
export { default as PageTemplate } from './page-template.vue';

placeIconSprite();
