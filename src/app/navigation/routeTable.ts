import type { PlaceDetail, PlaceSummary } from '@/api/client/club';
import type { PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { CallingUserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { GetCallInfoByUserReply } from '@/api/schema/gen/sns/v1/sns_pb';
import type { GalleryAsset } from '@/device/gallery';
import type { VideoPart } from '@/device/videos/videos';
import type { UserFilter } from '@/map/UserFilter';

/**
 * Every route of the app, with the arguments of its page and the result
 * that the page returns. The subsystems register their pages themselves.
 */
export interface RouteTable {
  '/': Route;
  '/other_main': Route;
  '/other_splash': Route;
  '/other_common_website': Route<{ url?: string; title?: string }>;
  /** Shows all shared components. Only development builds register this page. */
  '/dev_gallery': Route;

  '/login_login_main': Route<{ info?: string }>;
  '/login_login_mobile': Route<{ loginByPassword?: boolean }>;
  '/login_login_bind': Route<{ channel: number; identity: string }>;
  '/login_init_password': Route<{ phone?: string }>;
  '/login_init_profile': Route;
  '/me_verify_face': Route;

  '/map_map_main': Route;
  '/map_filter_page': Route<{ selectedFilter?: UserFilter }, UserFilter>;
  '/map_shadow_info': Route;
  '/other_common_map_choose': Route<
    { latCode?: number; lngCode?: number; snapsToNearestPlace?: boolean },
    ChosenPlace
  >;
  '/other_common_map_show': Route<{
    hisLatCode?: number;
    hisLngCode?: number;
  }>;

  '/nearby_nearby_main': Route;
  '/nearby_change_city': Route<NoArguments, { area: { name: string; adminCode: string } }>;
  '/nearby_nearby_users': Route<{ adminCode: string }>;
  '/nearby_nearby_feed': Route<{ adminCode: string }>;
  '/nearby_club_index': Route<{ clubId?: number }>;
  '/nearby_club_list': Route<{ adminCode?: string; clubList?: PlaceSummary[] }>;
  '/nearby_club_create': Route;
  '/nearby_club_update': Route<{ clubInfo: PlaceDetail; isCreate?: boolean }, { edit: true }>;
  '/nearby_club_feedback': Route<{ clubId: number; clubName: string }>;

  '/community_community_main': Route;
  '/community_post_image': Route<PostArguments, { isDelete: true }>;
  '/community_post_video': Route<PostArguments & { initialPositionMs?: number }, { isDelete: true }>;
  '/community_post_report': Route<{ postId: number }>;
  '/community_comment_report': Route<{ commentId: number }>;
  '/community_publish': Route<{ clubId?: number }>;
  '/other_common_video_edit': Route<
    { asset: GalleryAsset; clip?: VideoPart },
    { video: PostVideo; clip: VideoPart }
  >;
  '/other_common_video_show': Route<{
    nickName: string;
    useCache: boolean;
    url?: string;
    path?: string;
    /** False if the author doesn't allow others to save the video. */
    maySave?: boolean;
  }>;

  '/convo_message_main': Route;
  '/convo_convo_person': Route<{ channelID: string; clientMsgNo?: string }>;
  '/convo_convo_group': Route<{ channelID: string; clientMsgNo?: string }>;
  '/convo_message_service': Route<{ clientMsgNo?: string }>;
  '/convo_message_search': Route;
  '/convo_message_admin': Route;
  '/convo_message_belike': Route;
  '/convo_message_call': Route;
  '/convo_message_fans': Route;
  '/convo_message_notify': Route;
  '/convo_message_reply': Route;
  '/convo_message_visit': Route;
  '/convo_calling': Route<{ calledList?: CallingUserInfo[]; callStatus?: GetCallInfoByUserReply }>;
  '/convo_calling_done': Route<{ callId: number }>;

  '/user_user_home': Route<
    { userId: number; shadowNumber?: number; distance?: string },
    { isFollowing?: boolean }
  >;
  '/user_user_post': Route<{ userId: number; hidesLikes?: boolean }>;
  '/user_user_report': Route<{ userId: number; isBlocked?: boolean }, { isBlocked: boolean }>;

  '/me_edit_profile': Route;
  '/me_friend_list': Route<{ pageIndex?: number }>;
  '/me_foot_history': Route;
  '/me_me_like': Route;
  '/me_me_near': Route;
  '/me_me_visit': Route;
  '/me_black_list': Route;

  '/me_vip_center': Route;
  '/me_vip_pop': Route;
  '/me_coin_center': Route;
  '/me_coin_history': Route;

  '/me_setting_index': Route;
  '/me_setting_about': Route;
  '/me_setting_account': Route;
  '/me_setting_delete': Route;
  '/me_setting_font': Route;
  '/me_setting_language': Route;
  '/me_setting_notify': Route;
  '/me_setting_password': Route;
  '/me_setting_phone': Route<NoArguments, boolean>;
  '/me_setting_privacy': Route;
  '/me_setting_terms': Route;
  '/me_setting_theme': Route;
  '/me_setting_young': Route;
}

export interface Route<Arguments = NoArguments, Result = void> {
  arguments: Arguments;
  result: Result;
}

type NoArguments = Record<string, never>;

type PostArguments = {
  postId?: number;
  /** The comment to scroll to. */
  commentId?: number;
};

export interface ChosenPlace {
  longitude: number;
  latitude: number;
  /** The name and the address are empty if the map doesn't know them. */
  name: string;
  address: string;
}

/** Values for arguments that the caller leaves out. */
export const routeDefaults = {
  '/community_post_image': { postId: 1 },
  '/community_post_video': { postId: 1 },
  '/convo_calling': { calledList: [] },
  '/login_login_mobile': { loginByPassword: false },
  '/me_friend_list': { pageIndex: 0 },
  '/nearby_club_index': { clubId: 1 },
  '/nearby_club_list': { adminCode: '0' },
  '/nearby_club_update': { isCreate: false },
  '/other_common_map_choose': { latCode: 0, lngCode: 0, snapsToNearestPlace: false },
  '/other_common_map_show': { hisLatCode: 0, hisLngCode: 0 },
  '/other_common_website': { title: '' },
  '/user_user_report': { isBlocked: false },
} satisfies { [Name in RouteName]?: Partial<RouteArguments<Name>> };

/**
 * The arguments that identify what a page shows, for routes that can be open several times: one page per
 * post, one page per chat. Other routes have at most one open page.
 */
export const routeIdArguments: {
  [Name in RouteName]?: keyof RouteArguments<Name> | (keyof RouteArguments<Name>)[];
} = {
  '/community_post_image': 'postId',
  '/community_post_video': 'postId',
  '/community_post_report': 'postId',
  '/community_comment_report': 'commentId',
  '/convo_calling_done': 'callId',
  '/convo_convo_group': 'channelID',
  '/convo_convo_person': 'channelID',
  '/nearby_club_index': 'clubId',
  '/nearby_club_feedback': 'clubId',
  '/nearby_club_list': 'adminCode',
  '/nearby_nearby_feed': 'adminCode',
  '/nearby_nearby_users': 'adminCode',
  '/other_common_map_show': ['hisLatCode', 'hisLngCode'],
  '/other_common_video_show': 'url',
  '/other_common_website': 'url',
  '/user_user_home': 'userId',
  '/user_user_post': 'userId',
  '/user_user_report': 'userId',
};

/**
 * Pages that return a result to their caller, such as a place on the map. Each caller gets a page of its own,
 * because the result of a reused page would go to the wrong caller.
 */
export const perCallerRoutes: readonly RouteName[] = [
  '/nearby_club_update',
  '/other_common_map_choose',
  '/other_common_video_edit',
];

export const routesWithoutSlide: readonly RouteName[] = ['/', '/other_splash', '/login_login_mobile'];

export type RouteName = keyof RouteTable;
export type RouteArguments<Name extends RouteName> = RouteTable[Name]['arguments'];
export type RouteResult<Name extends RouteName> = RouteTable[Name]['result'];

/** The props of a route's page. Arguments with a default value are always defined. */
export type PageProps<Name extends RouteName> = Name extends keyof typeof routeDefaults
  ? RouteArguments<Name> & Required<Pick<RouteArguments<Name>, DefaultedKeys<Name>>>
  : RouteArguments<Name>;

type DefaultedKeys<Name extends keyof typeof routeDefaults> = keyof (typeof routeDefaults)[Name] &
  keyof RouteArguments<Name>;
