import type { ReactNode } from 'react';
import { openUserPage } from '../users/openUserPage';
import styles from './TextLink.module.css';

interface TextLinkProps {
  className?: string;
  onOpen: () => unknown;
  children: ReactNode;
}

/** Words that open something. They wrap with those around them, as no button does. */
export function TextLink({ className = '', onOpen, children }: TextLinkProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the app's pages have no addresses that an anchor could name
    <span
      role="link"
      tabIndex={0}
      className={`${styles.link} ${className}`}
      onClick={(event) => {
        // The bubble or card around the text has a tap of its own.
        event.stopPropagation();
        onOpen();
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') onOpen();
      }}
    >
      {children}
    </span>
  );
}

/** The name of a user in a text; it opens his page. */
export function UserLink({ userId, ...rest }: { userId: number } & Omit<TextLinkProps, 'onOpen'>) {
  return <TextLink {...rest} onOpen={() => openUserPage({ userId })} />;
}
