import { type ReactNode, useState } from 'react';
import { NavBackButton } from '../buttons/NavBackButton';
import { Page } from './Page';
import styles from './PicturePage.module.css';
import { TopBar } from './TopBar';
import { pixelsPerUnit } from './units';

interface PicturePageProps {
  title?: string;
  /** Stays in place while the content scrolls over it. */
  picture?: ReactNode;
  /** In design units. Once the content covers the picture, the top bar gets the page's colors. */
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
