import type { Choices } from '@/app/choices/Choices';
import type { ChannelManager } from '@/im/client/messages/ChannelManager';
import { ChannelType } from '@/im/client/store/records';

/**
 * Whether a chat stands above the others, and whether it is silent: the phone's database has both as the user chose
 * them last, wherever he did.
 */
export class ChatSwitches {
  constructor(
    private readonly choices: Choices,
    channels: ChannelManager,
    reportError: (error: unknown) => void,
  ) {
    for (const name of ['top', 'mute'] as const) {
      choices.follow(name, (channelId, isOn) => {
        const change = { channelId, channelType: ChannelType.person, [name]: isOn };
        channels.saveChannel(change).catch(reportError);
      });
    }
  }

  /** What the server says of a chat, except where the user has chosen since it was asked. */
  latest(channelId: string, { stick, mute }: { stick: boolean; mute: boolean }, asked: number) {
    return {
      stick: this.choices.latest('top', channelId, stick, asked),
      mute: this.choices.latest('mute', channelId, mute, asked),
    };
  }
}
