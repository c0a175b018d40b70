import type { Root } from 'react-dom/client';
import { navigator } from '@/app/navigation/Navigator';
import { createErrorReporter, reportUncaughtErrors } from '@/app/phone/reportErrors';
import { applySettings } from '@/app/settings/applySettings';
import { loadFontForAppTexts, prepareChineseFont } from '@/app/theme/chineseFont';
import { prepareEmojiFont } from '@/app/theme/emojiFont';
import { BackButton } from '@/device/backButton';
import { openDevice } from '@/device/device';
import { display } from '@/device/display';
import { readDeviceModel } from '@/device/info';
import { Notifications } from '@/device/notifications';
import { openTable } from '@/device/storage/Table';
import { overlay } from '@/ui_kit/feedback/overlay';
import { AppRoot } from './AppRoot';
import { bootstrapServices } from './bootstrapServices';
import { claimWindow } from './claimWindow';
import { routes } from './routes';

/** Starts the device layer and the services, and opens the first page. */
export async function startApp(screen: Root): Promise<void> {
  // If the font fails to load, the app uses the system font.
  prepareChineseFont().catch(() => {});
  const device = await openDevice();
  const reportError = createErrorReporter(device.crashReporting);
  reportUncaughtErrors(reportError);
  await claimWindow(screen, device);
  const backButton = new BackButton(() => navigator.back());
  const services = await bootstrapServices({
    device,
    display,
    openTable,
    readDeviceModel,
    openNotifications: (onTap) => new Notifications(onTap),
    leaveApp: () => {
      // Unmount the app first, so that further taps have no effect while the browser leaves the page.
      screen.unmount();
      backButton.leave();
    },
  });
  applySettings(services.settings);
  device.lifecycle.whileVisible(() => {
    overlay.setAppVisible(true);
    return () => {
      overlay.setAppVisible(false);
      removeFocus();
    };
  });
  navigator.pages.register(routes);
  await navigator.replaceAll('/other_splash');
  screen.render(<AppRoot services={services} />);
  requestIdleCallback(() => {
    prepareEmojiFont();
    loadFontForAppTexts();
  });
}

/**
 * Phones close the keyboard when the app is hidden. If a text field kept the focus, it would have no keyboard
 * when the user returns.
 */
const removeFocus = () => (document.activeElement as HTMLElement | null)?.blur();
