import { ImChannel } from '@/api/client/im';
import { type ChannelKey, ChannelType, type ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { isWithPerson } from '@/im/service/systemChannels';

/** Fetches the names of people and groups, because messages contain only their ids. */
export class ConversationNames {
  private readonly groupsBeingFetched = new Set<string>();

  constructor(
    private readonly im: ImController,
    private readonly signal: AbortSignal,
  ) {}

  async load(conversations: readonly ConversationItem[]): Promise<void> {
    this.loadPeople(conversations);
    const unnamedGroups = conversations.filter(
      ({ channelType, channel }) => channelType === ChannelType.group && !channel.channelName,
    );
    await Promise.all(unnamedGroups.map(({ channel }) => this.loadGroup(channel)));
  }

  private loadPeople(conversations: readonly ConversationItem[]): void {
    const { users } = this.im;
    const unknown = conversations
      .filter(isWithPerson)
      .map(({ channelId }) => channelId)
      .filter((uid) => !users.isLoaded(uid));
    if (unknown.length === 0) return;
    // New messages arrive one by one, so `loadSoon` combines the requests for their senders.
    if (conversations.length === 1) void users.loadSoon(unknown);
    else void users.load(unknown);
  }

  /**
   * Loads the group's name. Retries until the server answers. Otherwise the name would be missing until the
   * group's next message.
   */
  private async loadGroup({ channelId, channelType }: ChannelKey): Promise<void> {
    const { im, signal, groupsBeingFetched } = this;
    if (groupsBeingFetched.has(channelId)) return;
    groupsBeingFetched.add(channelId);
    try {
      const fetchInfo = () => ImChannel.getInfo(channelId, { unanswered: 'throw' });
      const info = await im.retryUntilAnswered(fetchInfo, signal);
      if (!info || signal.aborted) return;
      await im.channels.saveChannel({ channelId, channelType, channelName: info.name, avatar: info.logo });
    } finally {
      groupsBeingFetched.delete(channelId);
    }
  }
}
