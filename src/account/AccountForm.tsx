import type { ReactNode } from 'react';
import { AppImage } from '@/ui_kit/images/AppImage';
import { prefetchPictures } from '@/ui_kit/images/assets';
import { Page } from '@/ui_kit/layout/Page';
import styles from './AccountForm.module.css';

const smallLogo = 'assets/images/logo_small_black.svg';
prefetchPictures(smallLogo);

export interface AccountFormProps {
  title: string;
  subtitle: string;
  /** At the right end of the bar. */
  end?: ReactNode;
  /** The user is in his account already: in place of the logo the arrow leads back to it. */
  isInside?: boolean;
  children: ReactNode;
  testId: string;
}

/** Whatever is asked for to get into an account, or to change how: what it is and why, and the fields. */
export function AccountForm(props: AccountFormProps) {
  const { title, subtitle, end, isInside, children, testId } = props;
  const logo = (
    <AppImage className={styles.logo} source="asset" path={smallLogo} width={35} height={20} alt="Quon" />
  );
  return (
    <Page testId={testId} start={isInside ? undefined : logo} end={end}>
      <main className={styles.form}>
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.subtitle}>{subtitle}</p>
        {children}
      </main>
    </Page>
  );
}
