import { TrackOnline } from '@/api/client/track';
import type { Notifications } from '@/device/notifications';
import type { Push, PushKeys } from '@/device/sdk/push';
import type { AppLinks } from '../links/AppLinks';

const TOKEN_UPLOAD_DELAY_MS = 5000;

/**
 * Each phone maker issues its own keys for push notifications. Builds for app stores set them in
 * `VITE_PUSH_KEYS`.
 */
const { VITE_PUSH_KEYS } = import.meta.env ?? {};
const noKeys = { appId: '', appKey: '' };
const pushKeys: PushKeys = {
  xiaomi: noKeys,
  meizu: noKeys,
  oppo: noKeys,
  ...JSON.parse(VITE_PUSH_KEYS ?? '{}'),
};

const messageChannel = {
  channelId: 'new_message',
  channelName: '消息推送',
  channelDescription: '推送新聊天消息',
};

/**
 * Notifies the user of new messages while the app is in the background. The notifications come from the
 * phone's push service or, if there is none, from the app itself.
 */
export class PushService {
  /**
   * True until a push service can reach this phone. Until then, the app stays connected in the background and
   * shows notifications of new messages itself.
   */
  needsLocalNotifications = true;

  constructor(
    private readonly push: Push,
    private readonly notifications: Notifications,
    private readonly links: AppLinks,
  ) {}

  /** Call this after each login: the server needs the phone's push token again for each account. */
  async initPushService(): Promise<void> {
    this.needsLocalNotifications = true;
    const hasPush = await this.push
      .initialize(pushKeys, (extras) => this.links.handlePushClick(extras))
      .then(
        () => true,
        () => false,
      );
    if (hasPush) this.push.createChannel(messageChannel).catch(() => {});
    // If the user refuses the permission, the phone doesn't display notifications, but everything else works.
    await this.notifications.requestPermission().catch(() => false);
    await new Promise((resolve) => setTimeout(resolve, TOKEN_UPLOAD_DELAY_MS));
    if (hasPush) this.needsLocalNotifications = !(await this.uploadPushToken());
  }

  private async uploadPushToken(): Promise<boolean> {
    const token = await this.push.token().catch(() => '');
    return token !== '' && (await TrackOnline.reportPushToken(token));
  }
}
