import type { ComponentProps } from 'react';
import { useEntrance } from './useEntrance';

const below = { opacity: 0, transform: 'translateY(50%)' };

interface CountBadgeProps extends ComponentProps<'em'> {
  count: number;
  /** Milliseconds that it takes to appear. */
  duration: number;
}

/** How much is new: it rises into its place. */
export function CountBadge({ count, duration, ...rest }: CountBadgeProps) {
  const badge = useEntrance<HTMLElement>(true, below, { duration, easing: 'ease' });
  return (
    <em ref={badge} {...rest}>
      {Math.min(count, 99)}
    </em>
  );
}
