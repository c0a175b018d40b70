import type { ReactNode } from 'react';
import { NavBackButton } from '../buttons/NavBackButton';
import { assetUrl } from '../images/assets';
import styles from './TopBar.module.css';

export interface TopBarProps {
  title?: ReactNode;
  /** Called instead of going back to the previous page. False hides the back arrow. */
  onBack?: (() => void) | false;
  /** Replaces the back arrow. */
  start?: ReactNode;
  /** Buttons at the right edge. */
  end?: ReactNode;
  hasDivider?: boolean;
  /** The bar lies over the page's content and has no background. */
  isTransparent?: boolean;
  /** The asset to show as the background. */
  picture?: string;
}

/** The bar at the top of a page, with the back arrow and the title. It has the page's background. */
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
