import { useEffect, useRef } from 'react';
import type { LinkMessage } from './framedPage';
import styles from './InAppWebPage.module.css';

interface WebFrameProps {
  html: string;
  title: string;
  onLink: (link: string) => void;
  /** The page is gone from the frame. */
  onLost: () => void;
}

/** A web page that runs its scripts, but reaches neither the app nor the network. */
export function WebFrame({ html, title, onLink, onLost }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const loaded = useRef(false);
  useEffect(() => {
    const listen = ({ source, data }: MessageEvent<Partial<LinkMessage> | null>) => {
      if (source === frame.current?.contentWindow && typeof data?.link === 'string') onLink(data.link);
    };
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, [onLink]);
  const settle = () => {
    if (loaded.current) onLost();
    loaded.current = true;
  };
  return (
    <iframe
      ref={frame}
      className={styles.frame}
      title={title}
      sandbox="allow-scripts"
      srcDoc={html}
      onLoad={settle}
    />
  );
}
