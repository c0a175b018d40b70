import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import type { Person } from '@/people/Person';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import type { ShareController } from './ShareController';
import styles from './ShareSheet.module.css';
import { ShareToChatSheet } from './ShareToChatSheet';

/** The content of a share sheet, with a button to close it. The children are `ShareRow`s. */
export const ShareSheet = observer(function ShareSheet({ children }: { children: ReactNode }) {
  const close = useClose();
  return (
    <div className={styles.sheet} data-testid="share_sheet">
      {children}
      <Pressable press="row" className={styles.cancel} onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});

interface ShareRowProps {
  /** Dims all tiles of the row and ignores taps on them. */
  isDisabled?: boolean;
  children: ReactNode;
}

/** A row of tiles. It scrolls horizontally if they don't fit. */
export const ShareRow = ({ isDisabled = false, children }: ShareRowProps) => (
  <div className={styles.row} data-dimmed={isDisabled} inert={isDisabled}>
    {children}
  </div>
);

/** The variable part of the file name: "assets/images/share_icon_…_32.svg". */
type ShareIcon =
  | 'album'
  | 'block'
  | 'chat'
  | 'copy'
  | 'edit'
  | 'feedback'
  | 'friend'
  | 'mark'
  | 'memory'
  | 'qq'
  | 'qzone'
  | 'report'
  | 'trans'
  | 'wechat';

/** Logos keep their own colors. The other icons take the theme's text color. */
const logos: readonly ShareIcon[] = ['friend', 'wechat', 'memory', 'qq', 'qzone'];

interface ShareTileProps {
  icon: ShareIcon;
  label: string;
  /**
   * Dims the tile if its action isn't possible. The tile still receives taps, so that `onClick` can explain
   * why.
   */
  isDimmed?: boolean;
  onClick: () => void;
}

/** A button with a round icon and a label. */
export const ShareTile = ({ icon, label, isDimmed = false, onClick }: ShareTileProps) => (
  <Pressable className={styles.tile} data-dimmed={isDimmed} onClick={onClick}>
    <span className={styles.disc}>
      <TileIcon name={icon} />
    </span>
    <span className={styles.label}>{label}</span>
  </Pressable>
);

function TileIcon({ name }: { name: ShareIcon }) {
  const path = `assets/images/share_icon_${name}_32.svg`;
  return logos.includes(name) ? (
    <AppImage source="asset" path={path} width={32} />
  ) : (
    <Icon name={path} width={32} color="var(--text)" />
  );
}

interface ShareProps {
  share: ShareController;
}

/** The first tile opens a list of people, and the other tiles send directly to recent recipients. */
export const ChatTiles = ({ share }: ShareProps) => (
  <>
    <AnyChatTile share={share} label={t('shareToQuonFriend')} />
    <RecentChatTiles share={share} />
  </>
);

/** Opens a list of people to whom the user can send the shared item. */
export const AnyChatTile = ({ share, label }: ShareProps & { label: string }) => (
  <ShareTile
    icon="friend"
    label={label}
    onClick={() => void showRoundedBottomSheet(<ShareToChatSheet share={share} />)}
  />
);

export const RecentChatTiles = observer(function RecentChatTiles({ share }: ShareProps) {
  return share.chats.recent.users.map((user) => (
    <RecentChatTile key={user.userId} share={share} user={user} />
  ));
});

const RecentChatTile = observer(function RecentChatTile({ share, user }: ShareProps & { user: Person }) {
  return (
    <Pressable className={styles.tile} onClick={() => void share.sendTo(user)}>
      <UserAvatar avatar={user.avatar} userId={user.userId} size={44} />
      <bdi className={styles.name}>{user.alias || user.nickname}</bdi>
      {share.isSentTo(user) && <small className={styles.sent}>{t('shared')}</small>}
    </Pressable>
  );
});

/** Tiles that share a link through other apps, or copy it. */
export const AppTiles = observer(function AppTiles({ share }: ShareProps) {
  const close = useClose();
  useAutoRetry(share.hasFailed, share.reloadLink);
  const copy = async () => {
    if (await share.copyLink()) close();
  };
  const linkTile = (icon: ShareIcon, label: TextKey, onClick: () => Promise<void>) => (
    <ShareTile icon={icon} label={t(label)} isDimmed={!share.canShareLink} onClick={() => void onClick()} />
  );
  return (
    <>
      {share.weChatInstalled && (
        <>
          {linkTile('wechat', 'shareToWechatFriend', () => share.shareToWeChat('chat'))}
          {linkTile('memory', 'shareToMoments', () => share.shareToWeChat('moments'))}
        </>
      )}
      {share.qqInstalled && (
        <>
          {linkTile('qq', 'shareToQqFriend', () => share.shareToQq('chat'))}
          {linkTile('qzone', 'shareToQzone', () => share.shareToQq('qzone'))}
        </>
      )}
      {linkTile('copy', 'copyLink', copy)}
    </>
  );
});
