import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import type { Viewer } from '@/ui_kit/viewer/Viewer';
import styles from './chosenMedia.module.css';

/** The way back from what was chosen for a post, in full size. */
export const ViewerTop = ({ viewer }: { viewer: Viewer }) => (
  <header className={styles.top}>
    <NavBackButton color="#ffffff" onClick={viewer.leave} />
  </header>
);
