import styles from './BlueDiscIcon.module.css';
import { Icon } from './Icon';

interface BlueDiscIconProps {
  /** The asset: a disc with a transparent symbol in it. */
  name: string;
  width: number;
  className?: string;
}

export const BlueDiscIcon = ({ name, width, className = '' }: BlueDiscIconProps) => (
  <span className={`${styles.disc} ${className}`}>
    <Icon name={name} width={width} color="var(--primary)" />
  </span>
);
