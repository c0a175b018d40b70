import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './LikeButton.module.css';

interface LikeButtonProps extends PressableProps {
  like: boolean;
  /** The heart's, in design units. */
  size: number;
}

/** A heart that is full and red once the user likes something, and what stands beside it. */
export function LikeButton({ like, size, className = '', children, ...rest }: LikeButtonProps) {
  return (
    <Pressable className={`${styles.like} ${className}`} aria-pressed={like} {...rest}>
      <Icon name={`assets/images/icon_${like ? 'liked' : 'unlike'}_18.png`} width={size} />
      {children}
    </Pressable>
  );
}
