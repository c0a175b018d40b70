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
    const unnamedGroups = conversations.filter(
      ({ channelType, channel }) => channelType === ChannelType.group && !channel.channelName,
    );
    await Promise.all([
      this.loadPeople(conversations.filter(isWithPerson)),
      ...unnamedGroups.map(({ channel }) => this.loadGroup(channel)),
    ]);
  }

  /** Requests only people who aren't cached. The others are refreshed when their rows are shown. */
  private async loadPeople(conversations: readonly ConversationItem[]): Promise<void> {
    const { users } = this.im;
    const uncached = await users.restore(conversations.map(({ channelId }) => channelId));
    if (uncached.length === 0) return;
    // New messages arrive one by one, so `loadSoon` combines the requests for their senders.
    await (conversations.length === 1 ? users.loadSoon(uncached) : users.load(uncached));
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
