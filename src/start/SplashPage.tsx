/*
 * Decides where the app goes first, while showing an empty splash. The decision is made in the
 * controller's `ready`, not during rendering. With stored consent it routes on at once; otherwise
 * ConsentSheet takes over and does the routing after the user agrees.
 */
import { routeAfterStart } from '@/account/routeAfterStart';
import type { PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { usePageController } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { showBarrierDialog } from '@/ui_kit/dialogs/showBarrierDialog';
import { ConsentSheet } from './ConsentSheet';
import { hasAcceptedConsent } from './consent';
import styles from './SplashPage.module.css';

/**
 * The first page. It asks for the privacy consent if needed, and
 * then opens the login page or the root screen.
 */
export function SplashPage() {
  usePageController((services) => new SplashController(services));
  return <div className={styles.splash} data-testid="splash" />;
}

class SplashController implements PageController {
  constructor(private readonly services: Services) {}

  ready(): void {
    if (hasAcceptedConsent(this.services.store)) {
      routeAfterStart(this.services);
    } else {
      // Neither a tap outside nor the back button closes the dialog, so the user has to choose one
      // of its answers.
      showBarrierDialog(<ConsentSheet />, { barrierDismissible: false, closesOnBack: false });
      // The login page is loaded while the user reads, so that it can open sooner after the
      // consent.
      navigator.pages.preload('/login_login_main');
    }
  }
}
