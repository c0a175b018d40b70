import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import styles from './VisitorFaces.module.css';

interface VisitorFacesProps {
  faces: readonly string[];
  size: number;
}

/** Shows the avatars of some visitors in a row. Large ones overlap, to save space. */
export function VisitorFaces({ faces, size }: VisitorFacesProps) {
  const isLarge = size > 20;
  return (
    <span className={styles.faces} data-large={isLarge}>
      {faces.map((face, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: those without a photo all have the same face
        <UserAvatar key={index} avatar={face} size={size} />
      ))}
    </span>
  );
}
