import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './LikeButton.module.css';
import { labelWithCount } from './labelWithCount';

interface LikeButtonProps extends PressableProps {
  isLiked: boolean;
  count: number;
  /** In units of 1/375 of the screen width. */
  iconSize: number;
}

/** A heart that is red if the user likes the item. The children appear next to it. */
export function LikeButton(props: LikeButtonProps) {
  const { isLiked, count, iconSize, className = '', children, ...rest } = props;
  return (
    <Pressable
      className={`${styles.like} ${className}`}
      label={labelWithCount(t('like'), count)}
      aria-pressed={isLiked}
      {...rest}
    >
      <Icon name={`assets/images/icon_${isLiked ? 'liked' : 'unlike'}_18.svg`} width={iconSize} />
      {children}
    </Pressable>
  );
}
