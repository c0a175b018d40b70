/*
 * Shows the user's membership and lists its perks in sections, some with a switch. When the page
 * becomes ready, the controller asks currentUser for fresh member info but hands nothing to the
 * page. MemberCard reads the same currentUser from the services, so the new values reach the
 * screen through that shared object. The switches of the perks are read from and written to the
 * account's switches.
 */
import { observer } from 'mobx-react-lite';
import type { PageController } from '@/app/navigation/Layer';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { useSwitches } from '@/settings/switches/AccountSwitches';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { PicturePage } from '@/ui_kit/layout/PicturePage';
import { memberTitle } from './memberTitle';
import { centerSections, type VipPerk } from './perks';
import { usePerkIcon } from './usePerkIcon';
import styles from './VipCenterPage.module.css';

/**
 * Pick limits the controller to currentUser, so it can be created without the other services.
 */
class VipCenterController implements PageController {
  constructor(private readonly services: Pick<Services, 'currentUser'>) {}

  ready(): void {
    // The request is not awaited, so the page renders at once with what currentUser already holds.
    void this.services.currentUser.refreshMemberInfo();
  }
}

export default observer(function VipCenterPage() {
  // The returned controller is ignored because it holds nothing to show. The call is still needed,
  // since the controller is what refreshes the member info.
  usePageController((services) => new VipCenterController(services));
  return (
    <PicturePage pictureHeight={200} testId="vip_center">
      <MemberCard />
      {centerSections.map(({ title, perks }) => (
        <section key={title} className={styles.section}>
          <h2 className={styles.heading}>{t(title)}</h2>
          {perks.map((perk) => (
            <PerkRow key={perk.icon} perk={perk} />
          ))}
        </section>
      ))}
    </PicturePage>
  );
});

const MemberCard = observer(function MemberCard() {
  const { currentUser } = useServices();
  const { avatar, nickname, userId } = currentUser.profile;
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
          <small className={styles.until}>{membershipStatus(currentUser)}</small>
          <small>{t('renew')}</small>
          <Icon name="assets/images/button_right_9.svg" width={9} color="rgb(255 255 255 / 80%)" />
        </Pressable>
      </div>
    </header>
  );
});

/** Returns an empty string while the expiry date of the membership is unknown. */
function membershipStatus({ isVip, membership }: Services['currentUser']): string {
  // isVip is checked first, so a user without a membership sees that it has ended, whatever
  // expireTime contains.
  if (!isVip) return t('vipEnded');
  const { expireTime } = membership;
  // The && returns an empty expireTime as it is, which avoids a sentence about the expiry with no
  // date in it.
  return expireTime && t('vipExpires', { x: expireTime });
}

/**
 * A component of its own for each perk lets the hooks below run once per row. Calling them inside
 * the map of the page would tie the number of hook calls to the length of the lists.
 */
const PerkRow = observer(function PerkRow({ perk }: { perk: VipPerk }) {
  // A perk carries separate texts for separate screens: this page reads perk.center, while the
  // purchase page and its panel read perk.offer.
  const { title, hint, switchName } = perk.center;
  const switches = useSwitches();
  // Only a perk with a switchName gets a switch. The row keeps no state for it: the value comes
  // from switches, and a change goes back through turn(), so other readers of the same switch see
  // it too.
  return (
    <div className={styles.perk}>
      <AppImage source="asset" path={usePerkIcon(perk.icon)} width={28} height={28} />
      <p>
        <b>{t(title)}</b>
        <small>{t(hint)}</small>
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
