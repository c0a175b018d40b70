import type { ReactNode } from 'react';
import { AppImage } from '@/ui_kit/images/AppImage';
import { fetchAhead } from '@/ui_kit/images/assets';
import { Page } from '@/ui_kit/layout/Page';
import styles from './AccountForm.module.css';

const smallLogo = 'assets/images/logo_small_black.svg';
fetchAhead(smallLogo);

export interface AccountFormProps {
  title: string;
  subtitle: string;
  /** At the right end of the bar. */
  end?: ReactNode;
  children: ReactNode;
  testId: string;
}

/** The pages between the login and the app: the small logo, what is asked for and why, and the fields. */
export function AccountForm({ title, subtitle, end, children, testId }: AccountFormProps) {
  const logo = (
    <AppImage className={styles.logo} source="asset" path={smallLogo} width={35} height={20} alt="Quon" />
  );
  return (
    <Page testId={testId} start={logo} end={end}>
      <main className={styles.form}>
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.subtitle}>{subtitle}</p>
        {children}
      </main>
    </Page>
  );
}
