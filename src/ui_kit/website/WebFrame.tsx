import { useEffect, useRef } from 'react';
import type { LinkMessage } from './framedPage';
import styles from './InAppWebPage.module.css';

/** The host serves it with the rules that shut the page in. */
const webFrame = '/web_frame';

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
  const loads = useRef(0);
  useEffect(() => {
    const listen = ({ source, data }: MessageEvent<Partial<LinkMessage> | null>) => {
      if (source === frame.current?.contentWindow && typeof data?.link === 'string') onLink(data.link);
    };
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, [onLink]);
  // First loads the empty frame, then the page in it; nothing else has a place there.
  const settle = () => {
    loads.current++;
    if (loads.current === 1) frame.current?.contentWindow?.postMessage(html, '*');
    else if (loads.current > 2) onLost();
  };
  return (
    <iframe
      ref={frame}
      className={styles.frame}
      title={title}
      sandbox="allow-scripts"
      src={webFrame}
      onLoad={settle}
    />
  );
}
