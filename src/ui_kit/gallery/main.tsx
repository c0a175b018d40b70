/*
 * Prepares the theme, texts and fonts, registers the gallery as a page, and then renders the
 * layers and overlays inside a phone frame. The components get a small set of services instead of
 * the app's own.
 */
import '@/app/theme/theme.css';
import { createRoot } from 'react-dom/client';
import { navigator } from '@/app/navigation/Navigator';
import { page } from '@/app/navigation/page';
import { type Services, ServicesProvider } from '@/app/services';
import { texts } from '@/app/texts/texts';
import { prepareChineseFont } from '@/app/theme/chineseFont';
import { prepareEmojiFont } from '@/app/theme/emojiFont';
import { BackButton } from '@/device/backButton';
import { ObjectUrls } from '@/device/objectUrls';
import { OverlayView } from '../feedback/OverlayView';
import { showToast } from '../feedback/overlay';
import { LayerStack } from '../layers/LayerStack';
import { PhoneFrame } from '../layout/PhoneFrame';

// Runs the gallery without the rest of the app. The URL can end with "?theme=dark&language=en".
const params = new URLSearchParams(location.search);
document.documentElement.dataset.theme = params.get('theme') ?? 'light';
/**
 * Falls back to Chinese for a missing or different value: "fr" gives 'zh'.
 */
const language = params.get('language') === 'en' ? 'en' : 'zh';
// Rendering waits for this, so the first texts already have their language and fonts. If one of
// the three fails, nothing below runs.
await Promise.all([texts.use(language), prepareChineseFont(), prepareEmojiFont()]);

new BackButton(() => navigator.back());
// Has to come before `replaceAll`, which opens this path.
navigator.pages.register([page('/dev_gallery', () => import('./GalleryPage'))]);
void navigator.replaceAll('/dev_gallery');

/** Only the services that the UI kit uses. */
const services = {
  currentUser: { userId: 7, profile: { userId: 7, nickname: '浩然', avatar: '' } },
  device: { objectUrls: new ObjectUrls() },
  // Fetches the file directly and returns its content as a blob.
  openMedia: async (url: string) => (await fetch(url)).blob(),
  links: { open: showToast },
} as unknown as Services;

createRoot(document.getElementById('phone')!).render(
  <ServicesProvider value={services}>
    <PhoneFrame>
      <LayerStack />
      <OverlayView />
    </PhoneFrame>
  </ServicesProvider>,
);
