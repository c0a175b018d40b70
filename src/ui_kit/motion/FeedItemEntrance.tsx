import { type ComponentProps, useRef } from 'react';
import styles from './FeedItemEntrance.module.css';

interface FeedItemEntranceProps extends ComponentProps<'article'> {
  /** The post has just come with a refresh. */
  animate: boolean;
}

/** A card that fades and lifts into its place, once. */
export function FeedItemEntrance({ animate, className = '', ...rest }: FeedItemEntranceProps) {
  const enters = useRef(animate);
  enters.current ||= animate;
  return <article className={`${className} ${enters.current ? styles.entrance : ''}`} {...rest} />;
}
