/*
 * Renders the drawer's menu: a greeting, a card with the user's name, rank and membership buttons,
 * and two lists of rows. The rows are plain data in `support` and `others`; Rows turns them into
 * buttons and hands its services to the tapped row's `open`. Most entries just open a named route.
 * The drawer's open state belongs to the SlidingPanelState that is passed in, and is used here
 * only to renew the greeting.
 */
import { observer } from 'mobx-react-lite';
import { website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type Services, useServices } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { openSupport } from '@/im/service/openSupport';
import { memberTitle } from '@/paid/vip/memberTitle';
import { shareUser } from '@/profile/share/shareUser';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import type { SlidingPanelState } from '@/ui_kit/panels/SlidingPanelState';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import { greeting } from './greeting';
import styles from './RootDrawer.module.css';

interface Row {
  icon: string;
  /**
   * A key and not a text, because the lists are created once, when the module loads, while Rows
   * translates at each rendering. It is also the React key, so it must be unique within its list.
   */
  label: TextKey;
  /**
   * The result is ignored, so a function may return a promise or nothing. Rows doesn't handle
   * errors from it.
   */
  open: (services: Services) => unknown;
}

const support: Row[] = [
  { icon: 'foot', label: 'footprints', open: () => openNamedRoute('/me_foot_history') },
  { icon: 'cs', label: 'onlineHelp', open: openSupport },
  { icon: 'account', label: 'security', open: () => openNamedRoute('/me_setting_account') },
  { icon: 'privacy', label: 'privacySettings', open: () => openNamedRoute('/me_setting_privacy') },
];

const others: Row[] = [
  { icon: 'share', label: 'shareQuon', open: shareOwnPage },
  { icon: 'theme', label: 'themeSettings', open: () => openNamedRoute('/me_setting_theme') },
  { icon: 'setting', label: 'settings', open: () => openNamedRoute('/me_setting_index') },
  {
    icon: 'safe',
    label: 'dataSharingList',
    // The title is translated on the tap, not when the module loads.
    open: () => openNamedRoute('/other_common_website', { title: t('privacyPolicy'), url: website.privacy }),
  },
  { icon: 'about', label: 'about', open: () => openNamedRoute('/me_setting_about') },
];

/** The menu that slides in from the side. */
export const RootDrawer = observer(function RootDrawer({ state }: { state: SlidingPanelState }) {
  return (
    <div className={styles.drawer} data-testid="slider">
      {/* Re-created each time the drawer opens, because the greeting depends on the time of day. */}
      <Greeting key={String(state.isOpen)} />
      <UserCard />
      <h2 className={styles.section}>{t('supportCenter')}</h2>
      <Rows rows={support} />
      <h2 className={styles.section}>{t('drawerOthers')}</h2>
      <Rows rows={others} />
    </div>
  );
});

const Greeting = observer(function Greeting() {
  // The time isn't observable, so a new hour alone doesn't render this again. The hour is local,
  // from 0 to 23.
  const { text, emoji } = greeting(new Date().getHours());
  return (
    <h1 className={styles.greeting}>
      {t(text)} <span className={styles.emoji}>{emoji}</span>
    </h1>
  );
});

const UserCard = observer(function UserCard() {
  const { currentUser } = useServices();
  // Read during rendering so that MobX can track them. `isVip` decides both the label and the
  // target of the first button: members open '/me_vip_center', others '/me_vip_pop'.
  const { profile, isVip } = currentUser;
  return (
    <section className={styles.card}>
      <div className={styles.who}>
        <span className={styles.ring}>
          <UserAvatar avatar={profile.avatar} userId={profile.userId} size={42} />
        </span>
        <div className={styles.names}>
          <UserNameText
            className={styles.name}
            name={profile.nickname}
            vipLevel={profile.vipLevel}
            verified={profile.isVerified}
            badgeHeight={13}
          />
          <p className={styles.rank}>{memberTitle(currentUser)}</p>
        </div>
      </div>
      <div className={styles.buttons}>
        <Pressable
          className={`${styles.button} ${styles.vip}`}
          onClick={() => openNamedRoute(isVip ? '/me_vip_center' : '/me_vip_pop')}
        >
          <Icon name="assets/images/main_slider_vip.svg" width={14} />
          {t(isVip ? 'vipCenter' : 'activateVip')}
        </Pressable>
        <Pressable className={styles.button} onClick={() => openNamedRoute('/me_coin_center')}>
          <Icon name="assets/images/main_slider_coin.svg" width={14} />
          {t('mySparks')}
        </Pressable>
      </div>
    </section>
  );
});

const Rows = observer(function Rows({ rows }: { rows: Row[] }) {
  const services = useServices();
  return rows.map(({ icon, label, open }) => (
    <Pressable key={label} press="row" className={styles.row} onClick={() => open(services)}>
      <Icon name={iconPath(icon, services.settings.isDark)} width={20} />
      {t(label)}
    </Pressable>
  ));
});

/**
 * 'foot' gives 'assets/images/main_slider_foot.svg' in both themes, while 'theme' gives
 * 'main_slider_theme_dark.svg' in the dark one. A new row therefore needs a picture named after
 * its icon.
 */
function iconPath(icon: string, isDark: boolean): string {
  // Only this icon differs between the themes.
  const file = icon === 'theme' ? `theme_${isDark ? 'dark' : 'light'}` : icon;
  return `assets/images/main_slider_${file}.svg`;
}

/**
 * A function declaration, because `others` above refers to it while the module is still loading.
 * The profile is read on the tap, so the current user's page is shared.
 */
function shareOwnPage({ currentUser: { profile } }: Services): unknown {
  return shareUser(profile.userId);
}
