import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { BannerView } from './BannerView';
import { LoadingMark } from './LoadingMark';
import styles from './OverlayView.module.css';
import { overlay } from './overlay';

/** Draws banners, messages and waits above everything else; it stands once in the phone's frame. */
export const OverlayView = observer(function OverlayView() {
  const { toast, loading } = overlay;
  return (
    <>
      <BannerView />
      {/* biome-ignore lint/a11y: the message goes by itself; a tap only hurries it */}
      <div
        className={styles.overlay}
        data-blocking={loading || toast?.modal}
        data-over={navigator.top?.kind}
        role="status"
        onClick={() => toast?.modal && overlay.closeToast()}
      >
        {toast ? (
          <p key={toast.text} className={toast.title ? styles.notice : styles.toast} data-testid="toast">
            {toast.title && <strong>{toast.title}</strong>}
            {toast.text}
          </p>
        ) : (
          loading && <LoadingSign />
        )}
      </div>
    </>
  );
});

/** It goes as soon as a new page or dialog is there: that is what the user waited for. */
const LoadingSign = observer(function LoadingSign() {
  const [begin] = useState(newestLayer);
  if (newestLayer() > begin) return null;
  return (
    <span className={styles.loading} data-testid="loading">
      <LoadingMark size={50} />
    </span>
  );
});

const newestLayer = () => navigator.top?.id ?? 0;
