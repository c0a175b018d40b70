import styles from './BlueDisc.module.css';
import { Icon } from './Icon';

interface BlueDiscProps {
  /** A disc out of which its sign is cut. */
  name: string;
  width: number;
  className?: string;
}

/** A white sign on a disc in the theme's blue. */
export const BlueDisc = ({ name, width, className = '' }: BlueDiscProps) => (
  <span className={`${styles.ground} ${className}`}>
    <Icon name={name} width={width} color="var(--primary)" />
  </span>
);
