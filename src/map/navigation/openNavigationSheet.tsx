/*
 * Asks the user for a navigation app and shows a destination in it. The sheet closes with the
 * chosen app, `positionFor` converts the coordinates for that app, and a toast reports a failure.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { type NavigationApp, navigationApps, showInNavigationApp } from '@/device/navigationApps';
import type { Position } from '@/device/positioning';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isOnEarth, toBd09, toGcj02 } from '../places/coordinates';

interface Destination extends Position {
  title: string;
}

/** Lets the user choose a navigation app and opens it with the destination. */
export async function openNavigationSheet(destination: Destination): Promise<void> {
  const app = await showRoundedBottomSheet<NavigationApp>(<NavigationSheet />);
  // Without a choice there is nothing to open, so this ends without an error message.
  if (!app) return;
  const { latitude, longitude } = positionFor(app, destination);
  const isOpen =
    isOnEarth(destination) && showInNavigationApp(app, { title: destination.title, latitude, longitude });
  // `isOpen` is false in two cases: the original position fails `isOnEarth`, so that the app isn't
  // even called, or the call itself reports failure.
  if (!isOpen) showToast(t('errorOccurred'));
}

/** Converts a position to the coordinate system that the navigation app uses. */
export function positionFor(app: NavigationApp, position: Position): Position {
  if (app === 'baidu') return toBd09(position);
  // Apps not named in this function get the very same position object, unconverted.
  return app === 'gaode' || app === 'tencent' ? toGcj02(position) : position;
}

/**
 * The `Record` type makes the type check fail if an app is added without a name.
 */
const appNames: Record<NavigationApp, TextKey> = {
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
  // The value given to `close` is what `openNavigationSheet` receives from its `await`.
  const close = useClose<NavigationApp>();
  return (
    <ActionSheet>
      {navigationApps.map((app) => (
        <ActionRow key={app} onClick={() => close(app)}>
          {t(appNames[app])}
        </ActionRow>
      ))}
    </ActionSheet>
  );
});
