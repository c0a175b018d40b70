import { OverlayView } from '@/ui_kit/feedback/OverlayView';
import { PhoneFrame } from '@/ui_kit/layout/PhoneFrame';
import { LayerStack } from './navigation/LayerStack';
import { type Services, ServicesProvider } from './services';

/** The app on its screen: the pages, and above them messages and waits. */
export function AppRoot({ services }: { services: Services }) {
  return (
    <ServicesProvider value={services}>
      <PhoneFrame>
        <LayerStack />
        <OverlayView />
      </PhoneFrame>
    </ServicesProvider>
  );
}
