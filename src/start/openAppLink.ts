import { ClubClub } from '@/api/client/club';
import { type AppLink, isWeChatLink } from '@/app/links/AppLink';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteName } from '@/app/navigation/routeTable';
import { ChannelType } from '@/im/client/store/records';
import { openChannel } from '@/im/service/openChannel';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';

/** Links to pages without arguments. */
const pageRoutes = {
  'spark/record': '/me_coin_history',
  'setting/privacy': '/me_setting_privacy',
  'setting/account': '/me_setting_account',
  'setting/notify': '/me_setting_notify',
  'setting/about': '/me_setting_about',
  'setting/blacklist': '/me_black_list',
  'setting/theme': '/me_setting_theme',
  'setting/spark': '/me_coin_center',
  'setting/edit': '/me_edit_profile',
  'setting/verify': '/me_verify_face',
  'setting/font': '/me_setting_font',
  'convo/visit': '/convo_message_visit',
  'convo/reply': '/convo_message_reply',
  'convo/liked': '/convo_message_belike',
  'convo/fans': '/convo_message_fans',
  'convo/service': '/convo_message_service',
} as const satisfies Record<string, RouteName>;

/**
 * A page replaces the current page if both have the same route. For example, a second profile replaces the
 * first one.
 */
const replaceCurrent = { replaceCurrent: true };

/**
 * Functions that open the page of one item, by the address in the link. An exact match such as "post/video"
 * takes precedence over the first part alone, such as "post".
 */
const itemOpeners = new Map<string, (id: number) => unknown>(
  Object.entries({
    'post/video': (postId) => openNamedRoute('/community_post_video', { postId }, replaceCurrent),
    post: (postId) => openNamedRoute('/community_post_image', { postId }, replaceCurrent),
    user: (userId) => openNamedRoute('/user_user_home', { userId }, replaceCurrent),
    'club/create': openRejectedPlaceForm,
    club: (placeId) => openNamedRoute('/nearby_club_index', { clubId: placeId }, replaceCurrent),
    // Misspelled, because existing links contain this spelling.
    spotilight: (callId) => openNamedRoute('/convo_calling_done', { callId }, replaceCurrent),
  }),
);

/** Opens a link's page. Unknown links have no effect. */
export async function openAppLink(link: AppLink, isVip: boolean): Promise<void> {
  const { scheme, host, path, query, text } = link;
  const name = host + path;
  if (isWeChatLink(link)) return;
  if (scheme === 'http' || scheme === 'https') {
    await openNamedRoute('/other_common_website', { title: '', url: text });
  } else if (name === 'setting/vip') {
    await openNamedRoute(isVip ? '/me_vip_center' : '/me_vip_pop');
  } else if (Object.hasOwn(pageRoutes, name)) {
    await openNamedRoute(pageRoutes[name as keyof typeof pageRoutes]);
  } else if (host === 'convo') {
    const channelId = query.get('imid');
    const channelType = Number(query.get('type')) || ChannelType.person;
    if (channelId) await openChannel({ channelId, channelType });
  } else {
    const id = Number(query.get('id'));
    if (Number.isInteger(id) && id > 0) await (itemOpeners.get(name) ?? itemOpeners.get(host))?.(id);
  }
}

/**
 * Opens the form for a place that didn't pass its review, so that the owner can change all fields. Does
 * nothing if the user is already editing a place.
 */
async function openRejectedPlaceForm(placeId: number): Promise<void> {
  if (navigator.openLayers.some(({ name }) => name === '/nearby_club_update')) return;
  showLoading();
  const place = await ClubClub.getClubDetail(placeId).finally(hideLoading);
  if (place) await openNamedRoute('/nearby_club_update', { clubInfo: place, isCreate: true });
}
