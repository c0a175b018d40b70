import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { labelWithCount } from './labelWithCount';

interface CountButtonProps extends PressableProps {
  icon: 'share' | 'comment';
  /** The button's label. It replaces the number if `count` is 0. */
  name: string;
  count: number;
}

/** A button with an icon and a number, such as the number of comments on a post. */
export const CountButton = ({ icon, name, count, ...rest }: CountButtonProps) => (
  <Pressable label={labelWithCount(name, count)} {...rest}>
    <Icon name={`assets/images/icon_${icon}_18.svg`} width={18} />
    {count || name}
  </Pressable>
);
