import { type ReactNode, useState } from 'react';
import { NavBackButton } from '../buttons/NavBackButton';
import { Page } from './Page';
import styles from './PicturePage.module.css';
import { TopBar } from './TopBar';
import { pixelsPerUnit } from './units';

interface PicturePageProps {
  title?: string;
  /** The picture stays in place while the content scrolls over it. */
  picture?: ReactNode;
  /**
   * Once the user has scrolled this far, the content covers the picture and the top bar gets the page's
   * colors. In units of 1/375 of the screen width.
   */
  pictureHeight: number;
  /** Fixed below the content. */
  bottom?: ReactNode;
  children?: ReactNode;
  testId?: string;
}

/** A page with a dark picture at the top, behind its top bar. */
export function PicturePage(props: PicturePageProps) {
  const { title, picture, pictureHeight, bottom, children, testId } = props;
  const [isPictureCovered, setPictureCovered] = useState(false);
  return (
    <Page bar={false} scrolls={false} statusBar={isPictureCovered ? 'theme' : 'light'} testId={testId}>
      {picture}
      <div className={styles.bar} data-transparent={!isPictureCovered}>
        <TopBar
          title={title}
          start={<NavBackButton color={isPictureCovered ? undefined : '#ffffff'} />}
          isTransparent={!isPictureCovered}
        />
      </div>
      <div
        className={styles.scroller}
        data-scroller
        onScroll={({ currentTarget }) =>
          setPictureCovered(currentTarget.scrollTop > pictureHeight * pixelsPerUnit(currentTarget))
        }
      >
        {children}
      </div>
      {bottom}
    </Page>
  );
}
