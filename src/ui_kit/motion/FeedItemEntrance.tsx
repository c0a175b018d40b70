import { type CSSProperties, type ReactNode, useRef } from 'react';
import styles from './FeedItemEntrance.module.css';

interface FeedItemEntranceProps {
  /** The post has just come with a refresh. */
  animate: boolean;
  children: ReactNode;
  className?: string;
  style?: CSSProperties;
}

/** Fades and lifts a new card into its place, once. */
export function FeedItemEntrance({ animate, className = '', ...rest }: FeedItemEntranceProps) {
  const enters = useRef(animate);
  enters.current ||= animate;
  return <div className={`${className} ${enters.current ? styles.entrance : ''}`} {...rest} />;
}
