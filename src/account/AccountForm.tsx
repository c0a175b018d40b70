import type { ReactNode } from 'react';
import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadPictures } from '@/ui_kit/images/assets';
import { Page } from '@/ui_kit/layout/Page';
import styles from './AccountForm.module.css';

const smallLogo = 'assets/images/logo_small_black.svg';
preloadPictures(smallLogo);

export interface AccountFormProps {
  title: string;
  subtitle: string;
  /** Shown at the right end of the title bar. */
  end?: ReactNode;
  /** Without a back button, the title bar shows the logo. */
  hasBackButton?: boolean;
  children: ReactNode;
  testId: string;
}

/** The layout of all forms for logging in, signing up, and changing the password or phone number. */
export function AccountForm(props: AccountFormProps) {
  const { title, subtitle, end, hasBackButton, children, testId } = props;
  const logo = (
    <AppImage className={styles.logo} source="asset" path={smallLogo} width={35} height={20} alt="Quon" />
  );
  return (
    <Page testId={testId} start={hasBackButton ? undefined : logo} end={end}>
      <main className={styles.form}>
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.subtitle}>{subtitle}</p>
        {children}
      </main>
    </Page>
  );
}
