import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { Person } from '@/people/Person';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import type { ShareController } from './ShareController';
import styles from './ShareSheet.module.css';
import { ShareToChatSheet } from './ShareToChatSheet';

/** The content of a share sheet: rows of tiles that scroll sideways, and Cancel below them. */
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
  /** None of its tiles can be used now. */
  dimmed?: boolean;
  children: ReactNode;
}

export const ShareRow = ({ dimmed = false, children }: ShareRowProps) => (
  <div className={styles.row} data-dimmed={dimmed} inert={dimmed}>
    {children}
  </div>
);

interface ShareTileProps {
  /** Of "assets/images/share_icon_…_32.svg". */
  icon: string;
  label: string;
  /** It can't be done now; a tap may say why. */
  dimmed?: boolean;
  onClick: () => void;
}

export const ShareTile = ({ icon, label, dimmed = false, onClick }: ShareTileProps) => (
  <Pressable className={styles.tile} data-dimmed={dimmed} onClick={onClick}>
    <span className={styles.disc}>
      <TileIcon name={icon} />
    </span>
    <span className={styles.label}>{label}</span>
  </Pressable>
);

/** Those of other companies keep their colours. */
const coloured = ['friend', 'wechat', 'memory', 'qq', 'qzone'];

function TileIcon({ name }: { name: string }) {
  const path = `assets/images/share_icon_${name}_32.svg`;
  return coloured.includes(name) ? (
    <AppImage source="asset" path={path} width={32} />
  ) : (
    <Icon name={path} width={32} color="var(--text)" />
  );
}

interface ShareProps {
  share: ShareController;
}

/** Into chats: any of them, or one of the last ones at once. */
export const ChatTiles = ({ share }: ShareProps) => (
  <>
    <AnyChatTile share={share} label={t('shareToQuonFriend')} />
    <LastChatTiles share={share} />
  </>
);

export const AnyChatTile = ({ share, label }: ShareProps & { label: string }) => (
  <ShareTile
    icon="friend"
    label={label}
    onClick={() => void showRoundedBottomSheet(<ShareToChatSheet share={share} />)}
  />
);

export const LastChatTiles = observer(function LastChatTiles({ share }: ShareProps) {
  return share.chats.recent.users.map((user) => <PartnerTile key={user.userId} share={share} user={user} />);
});

const PartnerTile = observer(function PartnerTile({ share, user }: ShareProps & { user: Person }) {
  return (
    <Pressable className={styles.tile} onClick={() => void share.sendTo(user)}>
      <UserAvatar avatar={user.avatar} userId={user.userId} size={44} />
      <bdi className={styles.name}>{user.alias || user.nickname}</bdi>
      {share.isSentTo(user) && <small className={styles.sent}>{t('shared')}</small>}
    </Pressable>
  );
});

/** Out of the app: to friends elsewhere, or as a link. */
export const AppTiles = observer(function AppTiles({ share }: ShareProps) {
  const close = useClose();
  const dimmed = !share.canShareLink;
  const copy = async () => {
    if (await share.copyLink()) close();
  };
  return (
    <>
      {share.weChatInstalled && (
        <>
          <ShareTile
            icon="wechat"
            label={t('shareToWechatFriend')}
            dimmed={dimmed}
            onClick={() => void share.shareToWeChat('chat')}
          />
          <ShareTile
            icon="memory"
            label={t('shareToMoments')}
            dimmed={dimmed}
            onClick={() => void share.shareToWeChat('moments')}
          />
        </>
      )}
      {share.qqInstalled && (
        <>
          <ShareTile
            icon="qq"
            label={t('shareToQqFriend')}
            dimmed={dimmed}
            onClick={() => void share.shareToQq('chat')}
          />
          <ShareTile
            icon="qzone"
            label={t('shareToQzone')}
            dimmed={dimmed}
            onClick={() => void share.shareToQq('qzone')}
          />
        </>
      )}
      <ShareTile icon="copy" label={t('copyLink')} dimmed={dimmed} onClick={copy} />
    </>
  );
});
