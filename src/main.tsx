import './app/theme/theme.css';
import { createRoot } from 'react-dom/client';
import { drawStoredTheme } from './app/settings/drawTheme';
import { LaunchScreen } from './app/start/LaunchScreen';

// The app loads beside the splash, not before it.
const app = import('./app/start/startApp');
document.fonts.load('14px Inter');
drawStoredTheme();
const screen = createRoot(document.getElementById('phone')!, { onCaughtError: window.reportError });
screen.render(<LaunchScreen />);
app
  .then(({ startApp }) => startApp(screen))
  .catch((error) => {
    screen.render(<LaunchScreen failed />);
    throw error;
  });
