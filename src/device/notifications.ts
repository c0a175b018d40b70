import { hasJustTapped } from './hasJustTapped';
import workerUrl from './notificationWorker?worker&url';

export interface LocalNotification {
  /** A notification replaces an earlier one with the same id. */
  id: number;
  title: string;
  body: string;
  icon?: string;
  /** Passed to `onTap` when the user taps the notification. */
  payload: string;
}

/**
 * Shows notifications with a service worker, because web pages on phones can't create notifications
 * themselves.
 */
export class Notifications {
  constructor(onTap: (payload: string) => void) {
    navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<{ tapped?: string }>) => {
      if (data.tapped !== undefined) onTap(data.tapped);
    });
    // If a tap on a notification has opened the app, the worker answers with the payload.
    void findWorker().then((registration) => registration?.active?.postMessage('opened'));
  }

  /** Whether the user has refused the permission. The browser doesn't ask them again. */
  get areBlocked(): boolean {
    return globalThis.Notification?.permission === 'denied';
  }

  /** Asks the user at their next tap, because Firefox and Safari ignore requests at any other time. */
  async requestPermission(): Promise<boolean> {
    if (globalThis.Notification?.permission !== 'default') return isAllowed();
    if (!hasJustTapped())
      await new Promise((resolve) =>
        window.addEventListener('click', resolve, { once: true, capture: true }),
      );
    return (await Notification.requestPermission()) === 'granted';
  }

  /** Resolves to false if the user doesn't allow notifications. */
  async show({ id, title, body, icon, payload }: LocalNotification): Promise<boolean> {
    if (!isAllowed()) return false;
    const worker = await startWorker();
    await worker.showNotification(title, { body, icon, tag: String(id), data: payload });
    return true;
  }

  /** Removes all notifications, or only those whose payload contains `text`. */
  async clear(text = ''): Promise<void> {
    const registration = await findWorker();
    const shown = (await registration?.getNotifications()) ?? [];
    for (const notification of shown) if (String(notification.data).includes(text)) notification.close();
  }

  /** Sets the number on the app's icon. 0 removes it. */
  async setBadge(count: number): Promise<void> {
    await (count > 0 ? navigator.setAppBadge?.(count) : navigator.clearAppBadge?.());
  }
}

/** On iPhones, `Notification` exists only if the app was added to the home screen. */
const isAllowed = () => globalThis.Notification?.permission === 'granted';

/** Finds the service worker, which may have been registered in an earlier run of the app. */
const findWorker = async () => navigator.serviceWorker?.getRegistration(workerUrl);

/** Resolves when the service worker can show notifications. Rejects if it can't be installed. */
async function startWorker(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register(workerUrl, { type: 'module' });
  const starting = registration.installing ?? registration.waiting;
  while (starting && !registration.active) {
    if (starting.state === 'redundant') throw new Error('The service worker could not be installed');
    await new Promise((resolve) => starting.addEventListener('statechange', resolve, { once: true }));
  }
  return registration;
}
