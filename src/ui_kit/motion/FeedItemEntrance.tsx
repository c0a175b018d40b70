import type { ComponentProps } from 'react';
import { useEntrance } from './useEntrance';

interface FeedItemEntranceProps extends ComponentProps<'article'> {
  /** The post has just come with a refresh. */
  animate: boolean;
}

const below = { opacity: 0, transform: 'translateY(6%)' };
const timing = { duration: 350, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };

/** A card that fades and lifts into its place, once. */
export function FeedItemEntrance({ animate, ...rest }: FeedItemEntranceProps) {
  return <article ref={useEntrance<HTMLElement>(animate, below, timing)} {...rest} />;
}
