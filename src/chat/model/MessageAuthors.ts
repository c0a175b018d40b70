import { makeAutoObservable, observable } from 'mobx';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { isFromBlocked } from '@/im/service/isFromBlocked';
import { peopleOf } from '@/people/People';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';
import { supportChat } from './chatKinds';

/** The author of a message, as shown next to it. */
interface MessageAuthor {
  /** 0 if the author has no profile page. */
  userId: number;
  avatar: string;
  name: string;
  isVerified: boolean;
  distance?: string;
}

const authorWithoutProfile = { userId: 0, isVerified: false };

const customerService = (): MessageAuthor => ({
  ...authorWithoutProfile,
  avatar: 'convo_avatar_cs',
  name: t('quonSupport'),
});

/** Determines who wrote a message, and whether the message is collapsed because the user has blocked them. */
export class MessageAuthors {
  /**
   * Messages from blocked people are collapsed. This set contains the `clientMsgNo` of those that the user
   * has expanded.
   */
  private readonly expanded = observable.set<string>();

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly partner?: ChatPartner,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  isMine({ fromUid }: Pick<MessageRecord, 'fromUid'>): boolean {
    return fromUid === this.context.services.currentUser.profile.imUid;
  }

  of(message: Pick<MessageRecord, 'fromUid' | 'member'>): MessageAuthor {
    const { services, kind } = this.context;
    if (this.isMine(message)) {
      const { userId, avatar, nickname: name, isVerified } = services.currentUser.profile;
      return { userId, avatar, name, isVerified };
    }
    if (this.partner) {
      const { userId, avatar, nickname: name, isVerified, distance } = this.partner.person;
      return { userId, avatar, name, isVerified, distance };
    }
    return kind === supportChat ? customerService() : this.groupMember(message);
  }

  /**
   * Returns the author of a group message. Until the person's name and avatar are loaded, uses the copies in
   * `member`.
   */
  private groupMember({ fromUid, member }: Pick<MessageRecord, 'fromUid' | 'member'>): MessageAuthor {
    const { nickname, avatar } = peopleOf(this.context.services).getByImUid(fromUid);
    return {
      ...authorWithoutProfile,
      avatar: avatar || (member?.memberAvatar ?? ''),
      name: nickname || member?.memberName || t('quonUser'),
    };
  }

  isCollapsed(message: MessageRecord): boolean {
    return isFromBlocked(this.context.services, message) && !this.expanded.has(message.clientMsgNo);
  }

  expand({ clientMsgNo }: MessageRecord): void {
    this.expanded.add(clientMsgNo);
  }

  /** The alias that the user has given to the author, or else the author's own name. */
  nameOf(message: MessageRecord): string {
    return (!this.isMine(message) && this.partner?.person.alias) || this.of(message).name;
  }

  /** The authors of all loaded messages. */
  get imUids(): string[] {
    const clientMsgNos = this.messages.blocks.flatMap((block) => block.clientMsgNos);
    return [...new Set(clientMsgNos.map((clientMsgNo) => this.messages.peek(clientMsgNo).fromUid))];
  }

  /** The people who can be mentioned in this chat. Maps each name to a user id. */
  get mentions(): Mentions {
    const { profile } = this.context.services.currentUser;
    const mentions: Record<string, number> = { [profile.nickname]: profile.userId };
    const partner = this.partner?.person;
    if (partner?.nickname) mentions[partner.nickname] = partner.userId;
    return mentions;
  }
}
