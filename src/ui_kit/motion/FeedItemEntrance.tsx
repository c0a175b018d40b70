import type { ComponentProps } from 'react';
import { useEntrance } from './useEntrance';

interface FeedItemEntranceProps extends ComponentProps<'article'> {
  /** True if the post has just been loaded by a refresh. */
  animate: boolean;
}

const below = { opacity: 0, transform: 'translateY(6%)' };
const timing = { duration: 350, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };

/** A post card that slides in once. */
export function FeedItemEntrance({ animate, ...rest }: FeedItemEntranceProps) {
  return <article ref={useEntrance<HTMLElement>(animate, below, timing)} {...rest} />;
}
