import { TrackOnline } from '@/api/client/track';
import type { Notifications } from '@/device/notifications';
import type { Push, PushKeys } from '@/device/sdk/push';
import type { AppLinks } from '../links/AppLinks';

/** The permission dialog, and what follows it, come first. */
const uploadDelay = 5000;

/** Issued by each phone maker; a build for a shop sets its own. */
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

/** Notifications while the app is away: from the phone's push service or, where there is none, our own. */
export class PushService {
  /**
   * Nobody else notifies this phone, or not yet: the app keeps its connection in the background and shows new
   * messages itself.
   */
  needsLocalNotifications = true;

  constructor(
    private readonly push: Push,
    private readonly notifications: Notifications,
    private readonly links: AppLinks,
  ) {}

  async initPushService(): Promise<void> {
    const hasPush = await this.push
      .initialise(pushKeys, (extras) => this.links.handlePushClick(extras))
      .then(
        () => true,
        () => false,
      );
    if (hasPush) this.push.createChannel(messageChannel).catch(() => {});
    // A refusal concerns the phone's own display only.
    await this.notifications.requestPermission().catch(() => false);
    await new Promise((resolve) => setTimeout(resolve, uploadDelay));
    if (hasPush) this.needsLocalNotifications = !(await this.uploadPushToken());
  }

  private async uploadPushToken(): Promise<boolean> {
    const token = await this.push.token().catch(() => '');
    return token !== '' && (await TrackOnline.reportPushToken(token));
  }
}
