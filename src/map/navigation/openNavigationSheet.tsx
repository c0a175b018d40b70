import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { type NavigationApp, navigationApps, showInNavigationApp } from '@/device/navigationApps';
import type { Position } from '@/device/positioning';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isOnEarth, toBaiduMaps, toChinaMaps } from '../places/coordinates';

interface Destination extends Position {
  title: string;
}

/** Lets the user choose the app that leads him to a place, and opens it there. */
export async function openNavigationSheet(place: Destination): Promise<void> {
  const app = await showRoundedBottomSheet<NavigationApp>(<NavigationSheet />);
  if (!app) return;
  const { latitude, longitude } = positionFor(app, place);
  const isOpen = isOnEarth(place) && showInNavigationApp(app, { title: place.title, latitude, longitude });
  if (!isOpen) showToast(t('errorOccurred'));
}

/** The same place on the maps of that company. */
export function positionFor(app: NavigationApp, position: Position): Position {
  if (app === 'baidu') return toBaiduMaps(position);
  return app === 'gaode' || app === 'tencent' ? toChinaMaps(position) : position;
}

const names: Record<NavigationApp, TextKey> = {
  apple: 'mapsApple',
  google: 'mapsGoogle',
  waze: 'mapsWaze',
  yandex: 'mapsYandex',
  gaode: 'mapsGaode',
  baidu: 'mapsBaidu',
  tencent: 'mapsTencent',
  kakao: 'mapsKakao',
};

const NavigationSheet = observer(function NavigationSheet() {
  const close = useClose<NavigationApp>();
  return (
    <ActionSheet>
      {navigationApps.map((app) => (
        <ActionRow key={app} onClick={() => close(app)}>
          {t(names[app])}
        </ActionRow>
      ))}
    </ActionSheet>
  );
});
