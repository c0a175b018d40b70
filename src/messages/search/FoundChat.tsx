import { observer } from 'mobx-react-lite';
import { t, texts } from '@/app/texts/texts';
import { ChannelType, type MessageSearchHit } from '@/im/client/store/records';
import { foundWords } from '@/im/contents';
import { openChannel } from '@/im/service/openChannel';
import { systemChannelOf } from '@/im/service/systemChannels';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { KeywordHighlightText } from '@/ui_kit/richtext/KeywordHighlightText';
import { excerptOf } from './excerptOf';
import styles from './Found.module.css';

interface FoundChatProps {
  hit: MessageSearchHit;
  keyword: string;
}

/** A chat in which the word was said; a tap leads to where it was said last. */
export const FoundChat = observer(function FoundChat({ hit, keyword }: FoundChatProps) {
  const { channel, searchableWord, clientMsgNo } = hit;
  const { name, alias, avatar } = useChatNames(channel);
  return (
    <Pressable
      className={styles.row}
      press="row"
      onClick={() => void openChannel(channel, clientMsgNo)}
      data-testid="found_chat"
    >
      <UserAvatar avatar={avatar} size={48} />
      <span className={styles.words}>
        <bdi className={styles.name}>{alias ? `${name}(${alias})` : name}</bdi>
        {searchableWord && (
          <KeywordHighlightText
            className={styles.line}
            text={excerptOf(foundWords(searchableWord, keyword, texts.language), keyword)}
            keyword={keyword}
          />
        )}
      </span>
    </Pressable>
  );
});

function useChatNames({ channelId, channelType, ...channel }: MessageSearchHit['channel']) {
  const people = usePeople();
  const system = systemChannelOf(channelId);
  if (system) return { name: t(system.title), avatar: system.avatar };
  const user = channelType === ChannelType.person ? people.ofUid(channelId) : undefined;
  return {
    name: user?.nickname || channel.channelName,
    alias: user ? user.alias : channel.channelRemark,
    avatar: user?.avatar || channel.avatar,
  };
}
