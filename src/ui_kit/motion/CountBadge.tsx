import type { ComponentProps } from 'react';
import { useEntrance } from './useEntrance';

const below = { opacity: 0, transform: 'translateY(50%)' };

interface CountBadgeProps extends ComponentProps<'em'> {
  count: number;
  /** How long the entrance animation takes, in milliseconds. */
  duration: number;
}

/** A badge with the number of new items, at most 99. It slides in. */
export function CountBadge({ count, duration, ...rest }: CountBadgeProps) {
  const badge = useEntrance<HTMLElement>(true, below, { duration, easing: 'ease' });
  return (
    <em ref={badge} {...rest}>
      {Math.min(count, 99)}
    </em>
  );
}
