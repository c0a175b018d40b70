import workerAddress from './notificationWorker?worker&url';

export interface LocalNotification {
  /** A later notification with the same id takes the earlier one's place. */
  id: number;
  title: string;
  body: string;
  icon?: string;
  /** Comes back when the user taps the notification. */
  payload: string;
}

/** The phone's notifications. Phones show them only through a service worker, so all go that way. */
export class Notifications {
  constructor(onTap: (payload: string) => void) {
    navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<{ tapped?: string }>) => {
      if (data.tapped !== undefined) onTap(data.tapped);
    });
    void findWorker().then((registration) => registration?.active?.postMessage('opened'));
  }

  async requestPermission(): Promise<boolean> {
    return (await Notification.requestPermission()) === 'granted';
  }

  /** False: the user doesn't allow notifications. */
  async show({ id, payload, ...content }: LocalNotification): Promise<boolean> {
    if (Notification.permission !== 'granted') return false;
    const { title, ...options } = content;
    const worker = await startWorker();
    await worker.showNotification(title, { ...options, tag: String(id), data: payload });
    return true;
  }

  /** Takes away what still lies in the phone's list: all of it, or what has this in its payload. */
  async clear(about = ''): Promise<void> {
    const registration = await findWorker();
    const shown = (await registration?.getNotifications()) ?? [];
    for (const one of shown) if (String(one.data).includes(about)) one.close();
  }

  /** The number at the app's icon; 0 takes it away. */
  async setBadge(count: number): Promise<void> {
    await (count > 0 ? navigator.setAppBadge?.(count) : navigator.clearAppBadge?.());
  }
}

/** Of an earlier run, too. It serves no page, so that browsers find it by its own address only. */
const findWorker = async () => navigator.serviceWorker?.getRegistration(workerAddress);

async function startWorker(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register(workerAddress, { type: 'module' });
  const starting = registration.installing ?? registration.waiting;
  while (starting && !registration.active) {
    await new Promise((resolve) => starting.addEventListener('statechange', resolve, { once: true }));
  }
  return registration;
}
