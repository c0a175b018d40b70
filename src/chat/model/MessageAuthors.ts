import { makeAutoObservable, observable } from 'mobx';
import { t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { isFromBlocked } from '@/im/service/isFromBlocked';
import { peopleOf } from '@/people/People';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';

/** Whoever wrote a message, as it shows him. */
export interface MessageAuthor {
  /** 0 for somebody who has no page. */
  userId: number;
  avatar: string;
  name: string;
  isVerified: boolean;
  distance?: string;
}

const unknownAuthor = { userId: 0, isVerified: false };

/** Who speaks in a chat. */
export class MessageAuthors {
  /** By name: what people whom the user blocks have said, and he has opened all the same. */
  private readonly unfolded = observable.set<string>();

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
    const { partner, context } = this;
    const { services, kind } = context;
    if (this.isMine(message)) {
      const { userId, avatar, nickname: name, isVerified } = services.currentUser.profile;
      return { userId, avatar, name, isVerified };
    }
    if (partner) {
      const { userId, avatar, nickname: name, isVerified, distance } = partner.person;
      return { userId, avatar, name, isVerified, distance };
    }
    if (kind.title) return { ...unknownAuthor, avatar: 'convo_avatar_cs', name: t('quonSupport') };
    const { nickname, avatar } = peopleOf(services).getByImUid(message.fromUid);
    const { memberName, memberAvatar = '' } = message.member ?? {};
    return {
      ...unknownAuthor,
      avatar: avatar || memberAvatar,
      name: nickname || memberName || t('quonUser'),
    };
  }

  isFolded(message: MessageRecord): boolean {
    const people = peopleOf(this.context.services);
    return isFromBlocked(people, message) && !this.unfolded.has(message.clientMsgNo);
  }

  unfold({ clientMsgNo }: MessageRecord): void {
    this.unfolded.add(clientMsgNo);
  }

  /** Under which the user knows him. */
  nameOf(message: MessageRecord): string {
    return (!this.isMine(message) && this.partner?.person.alias) || this.of(message).name;
  }

  /** By IM uid: of a group, the phone may not know them all. */
  get all(): string[] {
    const numbers = this.messages.blocks.flatMap((block) => block.clientMsgNos);
    return [...new Set(numbers.map((clientMsgNo) => this.messages.peek(clientMsgNo).fromUid))];
  }

  /** Those whom a text can mention, by name. */
  get mentions(): Mentions {
    const { profile } = this.context.services.currentUser;
    const { nickname = '', userId = 0 } = this.partner?.person ?? {};
    return { [profile.nickname]: profile.userId, ...(nickname && { [nickname]: userId }) };
  }
}
