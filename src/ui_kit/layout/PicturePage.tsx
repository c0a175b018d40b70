import { type ReactNode, useState } from 'react';
import { NavBackButton } from '../buttons/NavBackButton';
import { Page } from './Page';
import styles from './PicturePage.module.css';
import { TopBar } from './TopBar';
import { pixelsPerUnit } from './units';

interface PicturePageProps {
  title?: string;
  /** Stays where it is while the content scrolls over it. */
  picture?: ReactNode;
  /** In design units: scrolled this far, the picture has left, and the bar has the page's colours. */
  pictureHeight: number;
  /** Fixed under the content. */
  bottom?: ReactNode;
  children?: ReactNode;
  testId?: string;
}

/** A page that begins with a dark picture, also behind its bar. */
export function PicturePage(props: PicturePageProps) {
  const { title, picture, pictureHeight, bottom, children, testId } = props;
  const [hasLeft, setHasLeft] = useState(false);
  return (
    <Page bar={false} scrolls={false} statusBar={hasLeft ? 'theme' : 'light'} testId={testId}>
      {picture}
      <div className={styles.bar} data-clear={!hasLeft}>
        <TopBar
          title={title}
          start={<NavBackButton color={hasLeft ? undefined : '#ffffff'} />}
          isTransparent={!hasLeft}
        />
      </div>
      <div
        className={styles.scroller}
        data-scroller
        onScroll={({ currentTarget }) =>
          setHasLeft(currentTarget.scrollTop > pictureHeight * pixelsPerUnit(currentTarget))
        }
      >
        {children}
      </div>
      {bottom}
    </Page>
  );
}
