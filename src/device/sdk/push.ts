/** What each phone maker issued to the app. Huawei's service finds its own. */
export type PushKeys = Record<'xiaomi' | 'meizu' | 'oppo', { appId: string; appKey: string }>;

/** The phone makers' push services behind one plug-in. */
export interface Push {
  /** Notifications that the service shows bring their extras when the user taps them, also when that started the app. */
  initialise(keys: PushKeys, onTap: (extras: Record<string, unknown>) => void): Promise<void>;
  /** The group in the phone's settings under which the user finds these notifications. */
  createChannel(channel: {
    channelId: string;
    channelName: string;
    channelDescription: string;
  }): Promise<void>;
  /** Where the back end sends this phone's notifications; empty when the phone has no such service. */
  token(): Promise<string>;
}

/** A browser on a machine without outside services has none: the app then notifies by itself. */
export class NoPush implements Push {
  async initialise(): Promise<void> {}

  async createChannel(): Promise<void> {}

  async token(): Promise<string> {
    return '';
  }
}
