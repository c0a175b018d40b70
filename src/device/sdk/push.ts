/** The app's keys for the push services of phone makers. Huawei's service finds its keys itself. */
export type PushKeys = Record<'xiaomi' | 'meizu' | 'oppo', { appId: string; appKey: string }>;

/** One interface for the push services of all phone makers. */
export interface Push {
  /**
   * Calls `onTap` with the data of a notification when the user taps it, even if the tap has started the app.
   */
  initialize(keys: PushKeys, onTap: (extras: Record<string, unknown>) => void): Promise<void>;
  /** Creates an Android notification channel, which the user can configure in the phone's settings. */
  createChannel(channel: {
    channelId: string;
    channelName: string;
    channelDescription: string;
  }): Promise<void>;
  /** Identifies this phone to the push service. Empty if the phone has no push service. */
  token(): Promise<string>;
}

/** For browsers without a push service. The app then creates its notifications itself. */
export class NoPush implements Push {
  async initialize(): Promise<void> {}

  async createChannel(): Promise<void> {}

  async token(): Promise<string> {
    return '';
  }
}
