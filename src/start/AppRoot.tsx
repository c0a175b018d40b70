/*
 * Puts the app's layers into one phone frame and gives them the shared services. The provider is
 * outermost, so the overlays can use the services as well as the pages.
 */
import { type Services, ServicesProvider } from '@/app/services';
import { PublishProgressOverlay } from '@/post/publish/PublishProgressOverlay';
import { OverlayView } from '@/ui_kit/feedback/OverlayView';
import { LayerStack } from '@/ui_kit/layers/LayerStack';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';

/** The whole app: the pages, and above them messages and loading indicators. */
export function AppRoot({ services }: { services: Services }) {
  // The order of the children matters: the page layers come first, then the publishing progress,
  // then the general overlay.
  return (
    <ServicesProvider value={services}>
      <PhoneFrame>
        <LayerStack />
        <PublishProgressOverlay />
        <OverlayView />
      </PhoneFrame>
    </ServicesProvider>
  );
}
