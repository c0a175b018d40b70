import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './LikeButton.module.css';
import { nameWithCount } from './nameWithCount';

interface LikeButtonProps extends PressableProps {
  like: boolean;
  count: number;
  /** The heart's, in design units. */
  size: number;
}

/** A heart that is full and red once the user likes something, and what stands beside it. */
export function LikeButton({ like, count, size, className = '', children, ...rest }: LikeButtonProps) {
  return (
    <Pressable
      className={`${styles.like} ${className}`}
      label={nameWithCount(t('like'), count)}
      aria-pressed={like}
      {...rest}
    >
      <Icon name={`assets/images/icon_${like ? 'liked' : 'unlike'}_18.svg`} width={size} />
      {children}
    </Pressable>
  );
}
