import '@/app/theme/theme.css';
import { createRoot } from 'react-dom/client';
import { LayerStack } from '@/app/navigation/LayerStack';
import { navigator } from '@/app/navigation/Navigator';
import { page } from '@/app/navigation/page';
import { texts } from '@/app/texts/texts';
import { prepareChineseFont } from '@/app/theme/chineseFont';
import { OverlayView } from '../feedback/OverlayView';
import { PhoneFrame } from '../layout/PhoneFrame';

/** The gallery by itself, without accounts or back end: ?theme=dark&language=en */
const wishes = new URLSearchParams(location.search);
document.documentElement.dataset.theme = wishes.get('theme') ?? 'light';
await Promise.all([texts.use(wishes.get('language') === 'en' ? 'en' : 'zh'), prepareChineseFont()]);

navigator.register([page('/dev_gallery', () => import('./GalleryPage'))]);
void navigator.replaceAll('/dev_gallery');

createRoot(document.getElementById('phone')!).render(
  <PhoneFrame>
    <LayerStack />
    <OverlayView />
  </PhoneFrame>,
);
