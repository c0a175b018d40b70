import type { Message } from '@bufbuild/protobuf';
import type { GetUserPrivacySettingResponse } from '@/api/schema/gen/sns/v1/sns_pb';
import { FaceAuthStatus, type GetInfoReply, type GetUserSettingResp } from '@/api/schema/gen/user/v1/user_pb';
import type { Language } from '../formatting';
import { type Position, positionOrUnknown, unknownPosition } from '../places/regions';
import type { Collection, Index, Store } from '../storage/store';

type Plain<T extends Message> = Omit<T, keyof Message>;

/** The data that a user enters in their profile. Pictures are stored as "bucket/key", not as URLs. */
export type Profile = Omit<Plain<GetInfoReply>, 'zodiac' | 'openPrivateAlbum'>;

export type UserSettings = Plain<GetUserSettingResp>;
export type PrivacySettings = Plain<GetUserPrivacySettingResponse>;

/** The fields of `User` that identify the user at a login. */
export type LoginMethod = 'phone' | 'wechat' | 'qq';

export interface User {
  id: number;
  /** Empty until a phone number is linked, and after the account is deleted. */
  phone: string;
  /** The hash of the password, or an empty string if the user hasn't set one. */
  password: string;
  /** Open ids of the linked WeChat and QQ accounts. Empty if none is linked. */
  wechat: string;
  qq: string;
  registeredAt: number;
  deletedAt?: number;
  profile: Profile;
  /** Whether the user has submitted a first profile. Until then, the account can't be used. */
  profileComplete: boolean;
  /** The result of the last face check, and the avatar that was checked. See `faceStatusOf`. */
  faceStatus: FaceAuthStatus;
  checkedAvatar: string;
  /** The last approved avatar, while a newer one is under review. */
  approvedAvatar?: string;
  settings: UserSettings;
  privacy: PrivacySettings;
  contacts: Record<string, string>;
  /** The trusted devices, on which the user has logged in before, as hashes of their ids. */
  phones?: string[];
}

/** Where and when a user was last seen. Stored apart from the user because it changes much more often. */
export interface Presence {
  at: number;
  lat: number;
  lng: number;
  /** The language of the user's app. */
  language?: Language;
}

/** Accounts that aren't people: customer support and the sender of system messages. */
export const SERVICE_USER_ID = 30;
export const SYSTEM_USER_ID = 43;

/** The id of an anonymous viewer, who sees only public content. No user has this id. */
export const ANYBODY = 0;

const FIRST_USER_ID = 1001;

export class Users {
  readonly all: Collection<User>;
  private readonly presences: Collection<Presence>;
  private readonly byLogin: Record<LoginMethod, Index<User>>;

  constructor(private readonly store: Store) {
    this.all = store.collection<User>('users');
    this.presences = store.collection<Presence>('presences');
    this.byLogin = {
      phone: this.all.indexBy((user) => user.phone || undefined),
      wechat: this.all.indexBy((user) => user.wechat || undefined),
      qq: this.all.indexBy((user) => user.qq || undefined),
    };
  }

  get(id: number): User | undefined {
    return this.all.get(id);
  }

  /**
   * Like `get`, for ids from stored data and sessions. These users always exist, because deleted ones keep an
   * empty record.
   */
  getExisting(id: number): User {
    return this.all.getExisting(id);
  }

  withPhone(phone: string): User | undefined {
    return this.withLogin('phone', phone);
  }

  /** The user who logs in with this phone number, or with the WeChat or QQ account that has this open id. */
  withLogin(method: LoginMethod, value: string): User | undefined {
    return value ? this.byLogin[method].of(value)[0] : undefined;
  }

  /** Creates an account with a new id. Missing fields are left empty. */
  create(registeredAt: number, fields: Partial<User> = {}): User {
    const id = fields.id ?? this.store.nextNumber('user', FIRST_USER_ID);
    return this.all.put(id, { ...newUser(id, registeredAt), ...fields });
  }

  patch(id: number, changes: Partial<User>): User {
    return this.all.patch(id, changes);
  }

  patchProfile(id: number, changes: Partial<Profile>): User {
    return this.patch(id, { profile: { ...this.all.getExisting(id).profile, ...changes } });
  }

  /** Empties the record of a deleted account except for the nickname, which others still see in their chats. */
  clear(id: number, at: number): void {
    const { registeredAt, profile } = this.all.getExisting(id);
    const empty = newUser(id, registeredAt);
    this.all.put(id, { ...empty, deletedAt: at, profile: { ...empty.profile, nickname: profile.nickname } });
    this.presences.delete(id);
  }

  presence(id: number): Presence | undefined {
    return this.presences.get(id);
  }

  /**
   * Records that a user is active. If `place` is missing, the user keeps their last position. Pass
   * `unknownPosition` to remove the position.
   */
  setPresence(id: number, at: number, place?: Position, language?: Language): void {
    const last = this.presence(id);
    const { lat, lng } = positionOrUnknown(place ?? last ?? unknownPosition);
    this.presences.put(id, { at, lat, lng, language: language ?? last?.language });
  }
}

export const imUidOf = (userId: number): string => `quon-${userId}`;

/** The user id in an IM uid. Undefined for named system accounts such as "QUON_ADMIN". */
export function userIdOf(imUid: string): number | undefined {
  const match = imUid.match(/^quon-([1-9]\d{0,8})$/);
  return match ? Number(match[1]) : undefined;
}

function newUser(id: number, registeredAt: number): User {
  return {
    id,
    phone: '',
    password: '',
    wechat: '',
    qq: '',
    registeredAt,
    profile: {
      nickname: '',
      avatar: '',
      privateAlbum: [],
      backgroundImage: '',
      hometown: '',
      hometownCode: '',
      industry: 0,
      friendshipPurpose: [],
      language: [],
      intro: '',
      district: '',
      districtCode: '',
      bloodType: 0,
      bodyType: 0,
      height: 0,
      weight: 0,
      birthday: '',
      relationship: 0,
      role: 0,
      isFace: false,
      likeBodyType: [],
      mbti: 0,
    },
    profileComplete: false,
    faceStatus: FaceAuthStatus.FaceAuthStatus_UnVerified,
    checkedAvatar: '',
    settings: {
      hiddenNearby: false,
      hiddenMap: false,
      hiddenOnline: false,
      hiddenLocation: false,
      hiddenIncity: false,
      HiddenLikingList: false,
      pushReply: true,
      pushFollow: true,
      pushUnfollow: false,
      pushLike: true,
      pushPost: true,
      pushVisit: true,
      pushNewNearby: true,
      openPrivateAlbum: false,
      preventSaveAvatarAlbum: false,
      showVip: true,
    },
    privacy: {
      onlyAcceptVerifiedUserMsg: false,
      onlyOneMsgFromStranger: false,
      disableReadReceiptForStranger: false,
      StealthMode: false,
    },
    contacts: {},
  };
}
