import { useEffect, useRef } from 'react';
import type { LinkMessage } from './framedPage';
import styles from './InAppWebPage.module.css';

/** An empty page that the host serves with a strict content security policy. */
const EMPTY_PAGE = '/web_frame';

interface WebFrameProps {
  html: string;
  title: string;
  onLink: (link: string) => void;
  /** Called when a script in the page has navigated the frame to another page. */
  onReplaced: () => void;
}

/** Shows a web page in a sandbox: its scripts run, but have no access to the app or the network. */
export function WebFrame({ html, title, onLink, onReplaced }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const loadCount = useRef(0);
  useEffect(() => {
    const onMessage = ({ source, data }: MessageEvent<Partial<LinkMessage> | null>) => {
      if (source === frame.current?.contentWindow && typeof data?.link === 'string') onLink(data.link);
    };
    window.addEventListener('message', onMessage);
    return () => window.removeEventListener('message', onMessage);
  }, [onLink]);
  const onLoad = () => {
    loadCount.current++;
    // The first load is the empty page, the second one is `html`.
    if (loadCount.current === 1) frame.current?.contentWindow?.postMessage(html, '*');
    else if (loadCount.current > 2) onReplaced();
  };
  return (
    <iframe
      ref={frame}
      className={styles.frame}
      title={title}
      sandbox="allow-scripts"
      src={EMPTY_PAGE}
      onLoad={onLoad}
    />
  );
}
