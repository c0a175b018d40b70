import { type Services, ServicesProvider } from '@/app/services';
import { PublishProgressOverlay } from '@/post/publish/PublishProgressOverlay';
import { OverlayView } from '@/ui_kit/feedback/OverlayView';
import { LayerStack } from '@/ui_kit/layers/LayerStack';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';

/** The app on its screen: the pages, and above them messages and waits. */
export function AppRoot({ services }: { services: Services }) {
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
