/*
 * Puts the Me tab together from the controller that `meOf` keeps for the session. The profile and
 * the cover state in `home` feed the frame, the panel and the posts. One `scroller` connects the
 * parts: `CoverPage` receives it as its ref, the post rows get it too, and the controller uses it
 * to scroll to the top. The pictures are requested when the module is loaded, before the first
 * drawing.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BackgroundPanel } from '@/profile/home/BackgroundPanel';
import { Cover } from '@/profile/home/Cover';
import { shareUser } from '@/profile/share/shareUser';
import { CoverPage } from '@/ui_kit/cover/CoverPage';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { preloadIcons, preloadPictures } from '@/ui_kit/images/assets';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { meOf } from './MeController';
import { MeHead } from './MeHead';
import { MePanel } from './MePanel';
import { OwnPosts } from './OwnPosts';

const drawer = {
  iconOnCover: 'assets/images/button_func_44.svg',
  icon: 'assets/svgs/button_pure_func_44.svg',
};
const share = {
  iconOnCover: 'assets/images/button_share_circle_44.svg',
  icon: 'assets/images/button_share_pure_44.svg',
};
/**
 * These names lack the prefix `me_`, which is added below: `visit_17` becomes
 * `assets/images/me_visit_17.svg`, the path that the menu in `MePanel` builds. The names in
 * `icons` are complete.
 */
const pictures = ['vip_bg', 'vip_icon', 'visit_17', 'like_17', 'call_17', 'near_17'];
const icons = ['icon_calendar_16', 'button_right_9', 'me_post_add_13'];
preloadPictures(
  drawer.iconOnCover,
  share.iconOnCover,
  ...pictures.map((name) => `assets/images/me_${name}.svg`),
);
preloadIcons(drawer.icon, share.icon, ...icons.map((name) => `assets/images/${name}.svg`));

/** In units of 1/375 of the screen width. */
const HEAD_HEIGHT = 126;

export default observer(function MePage() {
  const me = usePageController(meOf);
  const { root } = useServices();
  const { home, scroller } = me;
  const { cover } = home;
  const { person } = home.profile;
  useAutoRetry(home.hasFailed, home.retry);
  // Runs once after the page is first drawn. It waits until the browser is idle, so that
  // preloading the friend list doesn't slow down the drawing.
  useEffect(() => {
    requestIdleCallback(() => navigator.pages.preload('/me_friend_list'));
  }, []);
  return (
    <CoverPage
      ref={scroller}
      cover={cover}
      picture={<Cover picture={person.backgroundImage} />}
      panel={<BackgroundPanel isOwn onClose={() => cover.setOpen(false)} />}
      bar={{
        title: <UserAvatar avatar={person.avatar} size={28} />,
        start: { label: t('more'), ...drawer, onClick: () => root?.drawer.toggle() },
        end: { label: t('share'), ...share, onClick: () => void shareUser(person.userId) },
      }}
      head={<MeHead />}
      headHeight={HEAD_HEIGHT}
      testId="me_main"
    >
      <MePanel me={me} />
      <OwnPosts home={home} scroller={scroller} />
    </CoverPage>
  );
});
