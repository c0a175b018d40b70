import type { Root } from 'react-dom/client';
import { AppSettingsService } from '@/app/settings/AppSettingsService';
import { applyTheme } from '@/app/settings/applyTheme';
import { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { Device } from '@/device/device';
import { display } from '@/device/display';
import { singleInstance } from '@/device/singleInstance';
import { OtherWindowPage } from './OtherWindowPage';

/**
 * Resolves when the app may run in this window. Two windows would overwrite each other's messages, so the
 * user chooses one. The other window then reloads and offers the same choice.
 */
export async function claimWindow(screen: Root, device: Device): Promise<void> {
  const stop = () => location.reload();
  if (await singleInstance.claim(stop)) return;
  const store = await KeyValueStore.load(device.preferences, device.protectedPreferences);
  const settings = new AppSettingsService(store, display);
  await settings.loadTexts();
  applyTheme(settings.isDark);
  await new Promise<void>((resolve) => screen.render(<OtherWindowPage onUseHere={resolve} />));
  await singleInstance.takeOver(stop);
}
