import { h, type VNode } from 'vue';
import { useOptionPreview } from '../widgets/use-option-preview';
import MaterialOptionLabel from './material-option-label.vue';
import type { Option } from './material-select.vue';

/** Shows the picture of the material that is pointed at beside the list. */
export function useLargePicture() {
  const { preview, place, card, menuClass, clear, follow } = useOptionPreview<Option>(({ value }) => value > 0);
  const renderLabel = (option: Option) => h(MaterialOptionLabel, { option });
  const renderOption = ({ node, option }: { node: VNode; option: Option }) => follow(node, option);

  return { preview, place, card, menuClass, renderLabel, renderOption, clear };
}
