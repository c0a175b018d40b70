import type { ElementType, ReactNode } from 'react';
import { w } from '../layout/units';
import styles from './AppText.module.css';

interface AppTextProps {
  children: ReactNode;
  /** The font size, in units of 1/375 of the screen width. */
  size: number;
  weight?: 'regular' | 'medium' | 'semibold';
  /** Defaults to the theme's text color. */
  color?: string;
  /** A multiple of the font size. */
  lineHeight?: number;
  /** The text ends with an ellipsis after this number of lines. By default, it stays on one line. */
  maxLines?: number;
  align?: 'start' | 'center' | 'end';
  as?: ElementType;
  className?: string;
}

/** Text that ends with an ellipsis if it is too long. Renders nothing for an empty string. */
export function AppText(props: AppTextProps) {
  const { children, size, weight = 'regular', color = 'var(--text)', lineHeight = 1.2, maxLines = 1 } = props;
  if (children === '' || children === undefined) return null;
  const Tag = props.as ?? 'span';
  return (
    <Tag
      className={`${styles.text} ${styles[weight]} ${maxLines > 1 ? styles.lines : ''} ${props.className ?? ''}`}
      style={{ fontSize: w(size), lineHeight, color, textAlign: props.align, WebkitLineClamp: maxLines }}
    >
      {children}
    </Tag>
  );
}
