import { observer } from 'mobx-react-lite';
import type { PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { useSwitches } from '@/settings/switches/AccountSwitches';
import type { SwitchName } from '@/settings/switches/switches';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { PicturePage } from '@/ui_kit/layout/PicturePage';
import { memberTitle } from './memberTitle';
import styles from './VipCenterPage.module.css';
import { usePerkIcon } from './VipPerksSection';

interface Privilege {
  icon: string;
  title: TextKey;
  note: TextKey;
  /** Turns the privilege on and off. Privileges without a switch are always on. */
  switchName?: SwitchName;
}

const sections: { title: TextKey; privileges: Privilege[] }[] = [
  {
    title: 'vipCenterPrivacy',
    privileges: [
      {
        icon: 'online',
        title: 'vipCenterHideOnline',
        note: 'vipCenterHideOnlineHint',
        switchName: 'hiddenOnline',
      },
      {
        icon: 'album',
        title: 'vipPerkAlbum',
        note: 'vipCenterAlbumHint',
        switchName: 'preventSaveAvatarAlbum',
      },
      {
        icon: 'distance',
        title: 'vipCenterHideDistance',
        note: 'vipCenterHideDistanceHint',
        switchName: 'hiddenLocation',
      },
    ],
  },
  {
    title: 'vipCenterHistory',
    privileges: [
      {
        icon: 'foot',
        title: 'incognitoVisit',
        note: 'vipCenterIncognitoVisitHint',
        switchName: 'StealthMode',
      },
      {
        icon: 'message',
        title: 'vipCenterStealthChat',
        note: 'vipCenterStealthChatHint',
        switchName: 'disableReadReceiptForStranger',
      },
    ],
  },
  {
    title: 'vipCenterPrivileges',
    privileges: [
      { icon: 'icon', title: 'vipCenterBadge', note: 'vipCenterBadgeHint', switchName: 'showVip' },
      {
        icon: 'unfollow',
        title: 'vipCenterUnfollows',
        note: 'vipCenterUnfollowsHint',
        switchName: 'pushUnfollow',
      },
      { icon: 'nearby', title: 'vipCenterNearby', note: 'vipCenterNearbyHint' },
      { icon: 'visit', title: 'vipCenterVisitors', note: 'vipCenterVisitorsHint' },
      { icon: 'filter', title: 'vipPerkFilters', note: 'vipCenterFiltersHint' },
      { icon: 'ad', title: 'vipPerkNoAds', note: 'vipCenterNoAdsHint' },
      { icon: 'block', title: 'vipCenterBlockList', note: 'vipCenterBlockListHint' },
      { icon: 'spark', title: 'vipPerkSparks', note: 'vipCenterSparksHint' },
      { icon: 'homeback', title: 'vipPerkCover', note: 'vipCenterCoverHint' },
    ],
  },
];

class VipCenterController implements PageController {
  constructor(private readonly services: Pick<Services, 'currentUser'>) {}

  ready(): void {
    void this.services.currentUser.refreshMemberInfo();
  }
}

export default observer(function VipCenterPage() {
  usePageController((services) => new VipCenterController(services));
  return (
    <PicturePage pictureHeight={200} testId="vip_center">
      <MemberCard />
      {sections.map(({ title, privileges }) => (
        <section key={title} className={styles.section}>
          <h2 className={styles.heading}>{t(title)}</h2>
          {privileges.map((privilege) => (
            <VipPrivilegeRow key={privilege.icon} {...privilege} />
          ))}
        </section>
      ))}
    </PicturePage>
  );
});

const MemberCard = observer(function MemberCard() {
  const { currentUser } = useServices();
  const { isVip, profile, membership } = currentUser;
  const { expireTime } = membership;
  const { avatar, nickname, userId } = profile;
  return (
    <header className={styles.head}>
      <AppImage source="asset" path="assets/source/vip_center_bg.webp" width={375} height={257} fit="cover" />
      <div className={styles.board}>
        <AppImage source="asset" path="assets/source/vip_center_board.webp" width={345} height={120} />
        <AppImage
          className={styles.diamond}
          source="asset"
          path="assets/source/vip_center_diamond.webp"
          width={119}
          height={119}
        />
        <div className={styles.member}>
          <UserAvatar className={styles.avatar} avatar={avatar} userId={userId} size={47} />
          <p>
            <b>{nickname}</b>
            <small>{memberTitle(currentUser)}</small>
          </p>
        </div>
        <hr />
        <Pressable className={styles.renewal} onClick={() => openNamedRoute('/me_vip_pop')}>
          <small className={styles.until}>
            {isVip ? expireTime && t('vipExpires', { x: expireTime }) : t('vipEnded')}
          </small>
          <small>{t('renew')}</small>
          <Icon name="assets/images/button_right_9.svg" width={9} color="rgb(255 255 255 / 80%)" />
        </Pressable>
      </div>
    </header>
  );
});

const VipPrivilegeRow = observer(function VipPrivilegeRow({ icon, title, note, switchName }: Privilege) {
  const switches = useSwitches();
  return (
    <div className={styles.privilege}>
      <AppImage source="asset" path={usePerkIcon(icon)} width={28} height={28} />
      <p>
        <b>{t(title)}</b>
        <small>{t(note)}</small>
      </p>
      {switchName && (
        <AppSwitch
          value={switches.isOn(switchName)}
          onChange={(isOn) => switches.turn(switchName, isOn)}
          label={t(title)}
        />
      )}
    </div>
  );
});
