/*
 * Renders the shared overlay state on top of the app: the banners, and below them in the markup
 * one container for either a toast or the loading logo. The container stays mounted when it is
 * empty, and data attributes tell the stylesheet whether it blocks and what kind of layer is on
 * top.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { BannerView } from './BannerView';
import { LoadingLogo } from './LoadingLogo';
import styles from './OverlayView.module.css';
import { overlay } from './overlay';

/** Shows banners, toasts and the loading indicator above all pages. */
export const OverlayView = observer(function OverlayView() {
  // Reading these during render is what makes the observer render again when they change.
  const { toast, showsLoading, isBlocking } = overlay;
  // A toast takes precedence over the logo. A tap closes it only if it is modal.
  return (
    <>
      <BannerView />
      {/* biome-ignore lint/a11y: a tap only closes the toast earlier */}
      <div
        className={styles.overlay}
        data-blocking={isBlocking}
        data-over={navigator.top?.kind}
        role="status"
        onClick={() => toast?.modal && overlay.closeToast()}
      >
        {toast ? (
          <p key={toast.text} className={toast.title ? styles.tipBanner : styles.toast} data-testid="toast">
            {toast.title && <strong>{toast.title}</strong>}
            {toast.text}
          </p>
        ) : (
          showsLoading && (
            <span className={styles.loading} data-testid="loading">
              <LoadingLogo size={50} />
            </span>
          )
        )}
      </div>
    </>
  );
});
