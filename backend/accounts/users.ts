import type { Message } from '@bufbuild/protobuf';
import type { GetUserPrivacySettingResponse } from '@/api/schema/gen/sns/v1/sns_pb';
import {
  FaceAuthStatus,
  type GetInfoReply,
  type GetUserSettingResp,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import type { Language } from '../formatting';
import { nowhere, positionIn } from '../places/regions';
import type { Collection, Group, Store } from '../storage/store';

type Plain<T extends Message> = Omit<T, keyof Message>;

/** What people write about themselves. Pictures are object paths ("bucket/key"), never addresses. */
export type Profile = Omit<Plain<GetInfoReply>, 'zodiac' | 'openPrivateAlbum'>;

export type UserSettings = Plain<GetUserSettingResp>;
export type PrivacySettings = Plain<GetUserPrivacySettingResponse>;

export interface User {
  id: number;
  /** Empty until a phone is linked; freed when the account is deleted. */
  phone: string;
  /** Hash of the password; empty until one is set. */
  password: string;
  wechat: string;
  qq: string;
  registeredAt: number;
  deletedAt?: number;
  profile: Profile;
  /** Whether the first profile was handed in: without it the account can't be used yet. */
  profileComplete: boolean;
  /** What the face check said, and of which avatar: see `faceStatusOf`. */
  faceStatus: FaceAuthStatus;
  checkedAvatar: string;
  /** The last avatar that passed the review, while a newer one waits. */
  approvedAvatar?: string;
  settings: UserSettings;
  privacy: PrivacySettings;
  contacts: Record<string, string>;
  /** On which he has logged in, by a hash of what they call themselves. */
  phones?: string[];
}

/** Where and when somebody was last seen. Kept apart from the account because it changes with every report. */
export interface Presence {
  at: number;
  lat: number;
  lng: number;
  /** The language that the person's app was in. */
  language?: Language;
}

/** Accounts that are not people: customer service and the senders of system messages. */
export const serviceUserId = 30;
export const systemUserId = 43;

const firstUserId = 1001;

export class Users {
  readonly all: Collection<User>;
  private readonly presences: Collection<Presence>;
  private readonly byPhone: Group<User>;
  private readonly byWechat: Group<User>;
  private readonly byQq: Group<User>;

  constructor(private readonly store: Store) {
    this.all = store.collection<User>('users');
    this.presences = store.collection<Presence>('presences');
    this.byPhone = this.all.groupBy((user) => user.phone || undefined);
    this.byWechat = this.all.groupBy((user) => user.wechat || undefined);
    this.byQq = this.all.groupBy((user) => user.qq || undefined);
  }

  get(id: number): User | undefined {
    return this.all.get(id);
  }

  withPhone(phone: string): User | undefined {
    return phone ? this.byPhone.of(phone)[0] : undefined;
  }

  withWechat(openId: string): User | undefined {
    return openId ? this.byWechat.of(openId)[0] : undefined;
  }

  withQq(openId: string): User | undefined {
    return openId ? this.byQq.of(openId)[0] : undefined;
  }

  create(at: number, known: Partial<User> = {}): User {
    const id = known.id ?? this.store.nextNumber('user', firstUserId);
    return this.all.put(id, { ...newUser(id, at), ...known });
  }

  patch(id: number, changes: Partial<User>): User {
    return this.all.patch(id, changes);
  }

  patchProfile(id: number, changes: Partial<Profile>): User {
    return this.patch(id, { profile: { ...this.all.get(id)!.profile, ...changes } });
  }

  /** Nothing stays of an account but the name under which others knew it. */
  leave(id: number, at: number): void {
    const { registeredAt, profile } = this.all.get(id)!;
    const empty = newUser(id, registeredAt);
    this.all.put(id, { ...empty, deletedAt: at, profile: { ...empty.profile, nickname: profile.nickname } });
    this.presences.delete(id);
  }

  presence(id: number): Presence | undefined {
    return this.presences.get(id);
  }

  /** Notes a sign of life, and where it came from: whoever no longer tells that is nowhere. Without a word he has stayed. */
  seen(id: number, at: number, place?: { lat: number; lng: number }, language?: Language): void {
    const last = this.presence(id);
    const { lat, lng } = positionIn(place ?? last ?? nowhere);
    this.presences.put(id, { at, lat, lng, language: language ?? last?.language });
  }
}

export const imUidOf = (userId: number): string => `quon-${userId}`;

/** The user behind an IM uid; undefined for the named system senders such as "QUON_ADMIN". */
export function userIdOf(imUid: string): number | undefined {
  const match = imUid.match(/^quon-([1-9]\d{0,8})$/);
  return match ? Number(match[1]) : undefined;
}

/** Where the app must send somebody after a login. A ban from use is not part of the account: see `Bans`. */
export function accountStatus(user: User): UserStatus {
  if (user.deletedAt !== undefined) return UserStatus.DeactivatedUser;
  if (!user.phone) return UserStatus.UnsetPhoneNumber;
  if (!user.password) return UserStatus.UnsetPassword;
  if (!user.profileComplete) return UserStatus.UnsetRequiredProfile;
  return UserStatus.NormalUser;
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
