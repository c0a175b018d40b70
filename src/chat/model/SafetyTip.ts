import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';

/** The safety tip, which appears when the user opens a chat with a person for the first time. */
export class SafetyTip {
  /** Read only once, so that the tip stays visible until the chat is closed. */
  private readonly wasSeenBefore: boolean;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {
    this.wasSeenBefore = context.services.store.getBool(this.storageKey);
  }

  get isVisible(): boolean {
    return this.context.kind.hasPartner && !this.wasSeenBefore && this.messages.newest !== undefined;
  }

  async markSeen(): Promise<void> {
    if (this.isVisible) await this.context.services.store.setBool(this.storageKey, true);
  }

  private get storageKey() {
    return `safety_tip_showed_${this.context.channel.channelId}` as const;
  }
}
