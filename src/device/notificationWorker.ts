// This service worker passes the payload of a tapped notification to the app's window, and focuses the
// window.

interface TapEvent extends Event {
  notification: Notification;
  waitUntil(work: Promise<unknown>): void;
}

interface AppWindow {
  postMessage(message: unknown): void;
  focus(): Promise<unknown>;
}

declare const clients: {
  matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<AppWindow[]>;
  openWindow(url: string): Promise<unknown>;
};

/**
 * The payload of the notification that opened the app. The app requests the payload with `postMessage` after
 * it has started. Don't pass the payload in the URL, because any website could open such a URL.
 */
let tapped: string | undefined;

addEventListener('notificationclick', (event) => {
  const { notification, waitUntil } = event as TapEvent;
  notification.close();
  waitUntil.call(event, openApp(notification.data));
});

addEventListener('message', ({ source }) => {
  (source as unknown as AppWindow).postMessage({ tapped });
  tapped = undefined;
});

async function openApp(payload: string): Promise<void> {
  const [app] = await clients.matchAll({ type: 'window', includeUncontrolled: true });
  if (!app) {
    tapped = payload;
    await clients.openWindow('/');
    return;
  }
  app.postMessage({ tapped: payload });
  await app.focus();
}
