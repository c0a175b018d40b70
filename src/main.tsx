import './app/theme/theme.css';
import './device/requestIdleCallback';
import './device/scrollEnd';
import { createRoot } from 'react-dom/client';
import { applyStoredTheme } from './app/settings/applyTheme';
import { supportPageTranslation } from './device/pageTranslation';
import { isBrowserSupported } from './start/isBrowserSupported';
import { LaunchScreen } from './start/LaunchScreen';

// The app's code and its main font load while the launch screen is
// visible. If the font fails to load, the phone's own font is used.
const app = import('./start/startApp');
document.fonts.load('14px Inter').catch(() => {});
applyStoredTheme();
supportPageTranslation();
const screen = createRoot(document.getElementById('phone')!, { onCaughtError: window.reportError });
screen.render(<LaunchScreen />);
// In an insecure context or an old browser, the app can't run, and the launch screen explains why.
if (isSecureContext && isBrowserSupported)
  app
    .then(({ startApp }) => startApp(screen))
    .catch((error) => {
      screen.render(<LaunchScreen failed />);
      throw error;
    });
