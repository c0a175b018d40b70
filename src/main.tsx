import './app/theme/theme.css';
import './device/requestIdleCallback';
import { createRoot } from 'react-dom/client';
import { applyStoredTheme } from './app/settings/applyTheme';
import { supportPageTranslation } from './device/pageTranslation';
import { LaunchScreen } from './start/LaunchScreen';

// The app and its first font load beside the splash, not before it. Without the font the phone's own serves.
const app = import('./start/startApp');
document.fonts.load('14px Inter').catch(() => {});
applyStoredTheme();
supportPageTranslation();
const screen = createRoot(document.getElementById('phone')!, { onCaughtError: window.reportError });
screen.render(<LaunchScreen />);
// Elsewhere the app can't run, as its screen says by then.
if (isSecureContext)
  app
    .then(({ startApp }) => startApp(screen))
    .catch((error) => {
      screen.render(<LaunchScreen failed />);
      throw error;
    });
