import './app/theme/theme.css';
import { createRoot } from 'react-dom/client';
import { AppRoot } from './app/AppRoot';
import { navigator as pages } from './app/navigation/Navigator';
import { routes } from './app/routes';
import { drawSettings } from './app/settings/drawSettings';
import { bootstrapServices } from './app/start/bootstrapServices';
import { claimWindow } from './app/start/claimWindow';
import { errorReporter, reportUncaughtErrors } from './app/start/reportErrors';
import { prepareChineseFont } from './app/theme/chineseFont';
import { prepareEmojiFont } from './app/theme/emojiFont';
import { BackButton } from './device/backButton';
import { openDevice } from './device/device';
import { display } from './device/display';
import { readDeviceModel } from './device/info';
import { Notifications } from './device/notifications';
import { openTable } from './device/storage/Table';

async function main(): Promise<void> {
  const fonts = prepareChineseFont();
  const device = await openDevice();
  const reportError = errorReporter(device.crashReporting);
  reportUncaughtErrors(reportError);
  const screen = createRoot(document.getElementById('phone')!, { onCaughtError: reportError });
  await claimWindow(screen, device);
  const backButton = new BackButton(() => pages.back());
  const services = await bootstrapServices({
    device,
    display,
    openTable,
    readDeviceModel,
    openNotifications: (onTap) => new Notifications(onTap),
    leaveApp: () => backButton.leave(),
  });
  drawSettings(services.settings);
  await fonts;
  pages.register(routes);
  await pages.replaceAll('/other_splash');
  screen.render(<AppRoot services={services} />);
  requestIdleCallback(prepareEmojiFont);
}

main();
