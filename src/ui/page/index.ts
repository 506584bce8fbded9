import '../base.css';
import '../form/form.css';
import '../inputs/controls.css';
import '../modal/modal.css';
import '../widgets/widgets.css';
import './edit-panel.css';
import { placeIconSprite } from '../icons';

export { localization } from '@/texts';
export { MESSAGE_CONTAINER_CLS_KEY } from './message-container';
export { default as KvxMessageProvider } from './message-provider.vue';
export { default as PageTemplate } from './page-template.vue';

placeIconSprite();
