import type { ReactNode } from 'react';
import { openUserPage } from '../users/openUserPage';
import styles from './TextLink.module.css';

interface TextLinkProps {
  className?: string;
  onOpen: () => unknown;
  children: ReactNode;
}

/** A link inside a text. Unlike a button, it can wrap over several lines. */
export function TextLink({ className = '', onOpen, children }: TextLinkProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the app's pages have no URLs for an anchor
    <span
      role="link"
      tabIndex={0}
      className={`${styles.link} ${className}`}
      onClick={(event) => {
        // Stop the tap here, because the bubble or card around the text also reacts to taps.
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

export function UserLink({ userId, ...rest }: { userId: number } & Omit<TextLinkProps, 'onOpen'>) {
  return <TextLink {...rest} onOpen={() => openUserPage({ userId })} />;
}
