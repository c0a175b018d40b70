import type { MessageInitShape } from '@bufbuild/protobuf';
import { type Code, ConnectError } from '@connectrpc/connect';
import * as schema from '@/api/schema/gen/user/v1/user_pb';
import { DEADLINE_MS } from './buildCallOptions';
import { fetchPage, userKey } from './caching';
import { callApi, sendAction } from './callApi';
import { deviceFields, storedPosition } from './deviceFields';
import { apiEnvironment } from './environment';
import { isRefusal } from './rpcErrors';
import type { Unanswered } from './sendRequest';

const user = schema.User.method;
const login = schema.Login.method;
const connect = schema.UserConnect.method;
const album = schema.AlbumPermission.method;
const setting = schema.UserSetting.method;

/** The calling code of mainland China. The app doesn't support phone numbers from other countries. */
const areaCode = '86';

export const User = {
  /**
   * Ends a session on the server, which can be long after the user has logged out on this phone. The request
   * contains only the session's token, because all other headers belong to the current user. Rejects with a
   * ConnectError if no reply arrives.
   */
  async logout(token: string): Promise<void> {
    const headers = { Authorization: `Bearer ${token}` };
    try {
      await apiEnvironment().transport.unary(user.logout, undefined, DEADLINE_MS, headers, {});
    } catch (error) {
      // A refusal means that the session has already ended.
      if (!isRefusal(ConnectError.from(error))) throw error;
    }
  },
  firstSyncUserInfo: (latitude: number, longitude: number) =>
    callApi(user.firstSyncUserInfo, { Lng: longitude, Lat: latitude }),
  checkPhone: (phone: string) => callApi(user.checkPhone, { phone }),
  /** All functions that take a password expect the password to be encrypted with the server's key. */
  initPwd: (password: string) =>
    sendAction(user.initPwd, { password }, { unanswered: 'retry after timeout' }),
  initProfile: (profile: MessageInitShape<typeof schema.InitProfileReqSchema>) =>
    sendAction(user.initProfile, profile, { unanswered: 'retry after timeout' }),
  /**
   * Completes a registration. Resolves with false if the server rejects this phone, and with undefined after
   * an error that was shown to the user.
   */
  initComplete: async () =>
    (
      await sendAction(user.initComplete, registrationRequest, {
        unanswered: 'retry after timeout',
        onReply: rememberRegistration,
      })
    )?.ok,

  getProfile: () => callApi(user.getProfile, {}, { throttle: true, cache: 'profile' }),
  /** Returns the signed-in user's information for the profile editor. */
  getInfo: (options: { unanswered?: Unanswered } = {}) =>
    callApi(
      user.getInfo,
      {},
      {
        cache: userKey('_user_info'),
        onReply: ({ mbti }) => apiEnvironment().store.setInt('my_mbti', mbti),
        ...options,
      },
    ),
  /** Replaces the whole profile except the private album, which only `updateAlbum` changes. */
  updateInfo: (info: MessageInitShape<typeof schema.UpdateInfoReqSchema>) =>
    sendAction(
      user.updateInfo,
      { ...info, ...withoutHiddenValues(info), privateAlbum: [] },
      { unanswered: 'throw' },
    ),
  updateBackground: (backgroundImage: string) =>
    sendAction(user.updateBackground, { backgroundImage }, { unanswered: 'throw' }),
  updateAlbum: (privateAlbum: string[]) =>
    sendAction(user.updateAlbum, { privateAlbum }, { unanswered: 'throw' }),

  getHomepage: (sourceId: number, shadowNumber?: number, onMissing?: () => void) =>
    callApi(user.getHomepage, { sourceId, shadowNumber }, { cache: `userhome_${sourceId}`, onMissing }),
  shareUser: (sourceId: number, onMissing?: () => void) =>
    callApi(user.shareUser, { sourceId }, { cache: `share_user_${sourceId}`, onMissing }),
  reportUser: (report: MessageInitShape<typeof schema.ReportUserReqSchema>) =>
    sendAction(user.reportUser, report, { unanswered: 'retry after timeout' }),
  getMetaByImUids: (imUids: string[]) => callApi(user.getMetaByImUids, { imUids }),
  getUserContact: () => callApi(user.getUserContact, {}, { cache: userKey('_contact_list') }),
  updateUserContact: (contact: MessageInitShape<typeof schema.UserContactItemSchema>) =>
    sendAction(user.updateUserContact, { contacts: [contact] }, { unanswered: 'retry after timeout' }),

  updatePhone: (code: string, newPhone: string, onRefused?: (code: Code) => void) =>
    sendAction(
      user.updatePhone,
      { newPhone, areaCode, code },
      { unanswered: 'retry after timeout', onRefused },
    ),
  updatePhoneByTencent: (code: string, newPhone: string, onRefused?: (code: Code) => void) =>
    sendAction(
      user.updatePhoneByTencent,
      { newPhone, areaCode, code },
      { unanswered: 'retry after timeout', onRefused },
    ),
  updatePassword: (newPwd: string, oldPwd: string, onRefused?: () => void) =>
    sendAction(user.updatePassword, { oldPwd, newPwd }, { unanswered: 'retry after timeout', onRefused }),
  deregister: (reason: string, personalReason: string, onRefused: () => void) =>
    sendAction(user.deregister, { reason, personalReason }, { unanswered: 'retry after timeout', onRefused }),

  getVerifyStatus: () => callApi(user.getVerifyStatus, {}),
  faceVerifyNew: (photo: string) =>
    sendAction(user.faceVerifyNew, { photo }, { unanswered: 'retry after timeout' }),
  getIsFace: async () => (await callApi(user.getIsFace, {}))?.isFace,
  /** Shows no errors, because the server enforces the bans anyway. */
  getBanInfoList: () =>
    callApi(user.getBanInfoList, {}, { throttle: true, cache: userKey('_ban_info'), silent: true }),
};

/**
 * Ways to log in. The functions whose name ends in `ByTencent` check codes that the server has sent (see
 * `SmsCode`). `loginBySec` logs in with a token from the mobile carrier instead of a code.
 */
export const UserLogin = {
  getPublicKey: () => callApi(login.getPublicKey, {}),
  checkRisk: (phone: string) => callApi(login.checkRisk, () => ({ ...deviceFields(), phone })),
  checkRiskByPhone: (phone: string) => callApi(login.checkRiskByPhone, { phone }),
  loginByPassword: (password: string, phone: string, onRefused?: () => void) =>
    sendAction(
      login.loginByPwd,
      { phone, areaCode, password },
      { unanswered: 'retry after timeout', onRefused },
    ),
  loginBySms: (code: string, phone: string, onRefused?: () => void) =>
    sendAction(login.loginBySms, { phone, areaCode, code }, { unanswered: 'retry after timeout', onRefused }),
  loginBySmsByTencent: (code: string, phone: string, onRefused?: () => void) =>
    sendAction(
      login.loginBySmsByTencent,
      { phone, areaCode, code },
      { unanswered: 'retry after timeout', onRefused },
    ),
  loginBySec: (carrierLogin: MessageInitShape<typeof schema.LoginBySecReqSchema>) =>
    sendAction(login.loginBySec, carrierLogin, { unanswered: 'retry after timeout' }),
  loginAndBind: (binding: PhoneBinding, onRefused?: (code: Code) => void) =>
    sendAction(
      login.loginAndBind,
      { ...binding, areaCode },
      { unanswered: 'retry after timeout', onRefused },
    ),
  loginAndBindByTencent: (binding: PhoneBinding, onRefused?: (code: Code) => void) =>
    sendAction(
      login.loginAndBindByTencent,
      { ...binding, areaCode },
      { unanswered: 'retry after timeout', onRefused },
    ),
  loginByQq: (openId: string) =>
    sendAction(login.loginByQQ, { openId }, { withoutHeaders: true, unanswered: 'retry after timeout' }),
  loginByWechat: (code: string) =>
    sendAction(login.loginByWechat, { code }, { withoutHeaders: true, unanswered: 'retry after timeout' }),
};

export interface PhoneBinding {
  channel: schema.ConnectChannel;
  openId: string;
  phone: string;
  code: string;
}

export const UserConnect = {
  getConnectInfo: () => callApi(connect.getConnectInfo, {}, { cache: userKey('_security_sso_info') }),
  bindQQ: (openId: string) => sendAction(connect.bindQQ, { openId }, { unanswered: 'retry after timeout' }),
  bindWechat: (code: string) =>
    sendAction(connect.bindWechat, { code }, { unanswered: 'retry after timeout' }),
  unbind: (channel: schema.ConnectChannel) =>
    sendAction(connect.unbind, { channel }, { unanswered: 'throw' }),
};

export const UserAlbumPermission = {
  getAllowedUserList: (last: number) =>
    fetchPage(album.getAllowedUserList, last, userKey('_user_album_permission_list')),
  addAllowedUser: (allowedUserId: number) =>
    sendAction(album.addAllowedUser, { allowedUserId }, { unanswered: 'throw' }),
  deleteAllowedUser: (allowedUserId: number) =>
    sendAction(album.deleteAllowedUser, { allowedUserId }, { unanswered: 'throw' }),
};

export const UserSetting = {
  cacheKey: () => 'user_setting',
  getUserSetting: () => callApi(setting.getUserSetting, {}, { cache: UserSetting.cacheKey() }),
  updateUserSetting: (changes: MessageInitShape<typeof schema.UpdateUserSettingReqSchema>) =>
    sendAction(setting.updateUserSetting, changes, { unanswered: 'throw' }),
};

/** Removes values that users can no longer choose, but that old profiles still contain. */
const withoutHiddenValues = ({
  friendshipPurpose = [],
  likeBodyType = [],
}: MessageInitShape<typeof schema.UpdateInfoReqSchema>) => ({
  friendshipPurpose: friendshipPurpose.filter(
    (purpose) => purpose !== schema.FriendshipPurpose.FriendPurposeHidden,
  ),
  likeBodyType: likeBodyType.filter((type) => type !== schema.BodyType.HiddenBodyType),
});

/**
 * Swaps latitude and longitude if the latitude is above 90, because some phones have stored them in the wrong
 * order.
 */
function registrationRequest(): MessageInitShape<typeof schema.InitCompleteReqSchema> {
  const { guid, version, os, osVersion, manufacturer, model } = deviceFields();
  const { lng, lat } = storedPosition();
  const isSwapped = Math.abs(lat) > 90;
  return {
    Guid: guid,
    Version: version,
    Os: os,
    OsVersion: osVersion,
    Manufacturer: manufacturer,
    Model: model,
    Lng: isSwapped ? lat : lng,
    Lat: isSwapped ? lng : lat,
  };
}

function rememberRegistration({ ok }: schema.InitCompleteReply): void {
  if (!ok) return;
  const { session, store } = apiEnvironment();
  session.firstRegister = true;
  store.setBool('first_register', true);
}
