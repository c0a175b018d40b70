import type { ReactNode } from 'react';
import { NavBackButton } from '../buttons/NavBackButton';
import { assetUrl } from '../images/assets';
import styles from './TopBar.module.css';

export interface TopBarProps {
  title?: ReactNode;
  /** What the arrow does instead of leaving the page; `false` shows none. */
  onBack?: (() => void) | false;
  /** In place of the arrow. */
  start?: ReactNode;
  /** Controls at the right edge, 15 from it unless they are 44 wide buttons. */
  end?: ReactNode;
  /** A line under the bar, once content scrolls beneath it. */
  hasDivider?: boolean;
  /** Lies over what follows, without a colour of its own. */
  isTransparent?: boolean;
  /** An asset that lies behind it. */
  picture?: string;
}

/** The bar at the top of a page: 44 high, below the phone's status bar, in the colour of its page. */
export function TopBar(props: TopBarProps) {
  const { title, onBack, start, end, hasDivider = false, isTransparent = false, picture } = props;
  return (
    <header
      className={styles.bar}
      data-divider={hasDivider}
      data-transparent={isTransparent}
      style={{ background: picture && `url("${assetUrl(picture)}") center / cover` }}
    >
      <div className={styles.start}>{start ?? (onBack !== false && <NavBackButton onClick={onBack} />)}</div>
      {title !== undefined && <h1 className={styles.title}>{title}</h1>}
      <div className={styles.end}>{end}</div>
    </header>
  );
}
