import { type ReactNode, useRef } from 'react';
import styles from './FeedItemEntrance.module.css';

interface FeedItemEntranceProps {
  /** The post has just come with a refresh. */
  animate: boolean;
  children: ReactNode;
}

/** Fades and lifts a new card into its place, once. */
export function FeedItemEntrance({ animate, children }: FeedItemEntranceProps) {
  const enters = useRef(animate);
  enters.current ||= animate;
  return <div className={enters.current ? styles.entrance : undefined}>{children}</div>;
}
