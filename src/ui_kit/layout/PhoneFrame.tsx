import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { texts } from '@/app/texts/texts';
import styles from './PhoneFrame.module.css';
import { StatusBar } from './StatusBar';

/**
 * The screen that the app is drawn on. A phone gives all of its own; a desktop window shows a phone with its own
 * status bar. Everything inside measures in the units that are set here.
 */
export const PhoneFrame = observer(function PhoneFrame({ children }: { children: ReactNode }) {
  return (
    <div className={styles.desk}>
      <div className={styles.phone}>
        <div
          // Other companies' screens and the phone's own messages lie on it too.
          id="screen"
          className={styles.screen}
          lang={texts.language === 'en' ? 'en' : 'zh-CN'}
          data-testid="screen"
        >
          {children}
          <StatusBar />
        </div>
      </div>
    </div>
  );
});
