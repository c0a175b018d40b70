import { autorun, runInAction } from 'mobx';
import { ImUser } from '@/api/client/im';
import { messageToJsonMap } from '@/api/client/protoJson';
import { SnsSetting } from '@/api/client/sns';
import { UserSetting } from '@/api/client/user';
import { GetUserSettingRespSchema } from '@/api/schema/gen/user/v1/user_pb';
import { DebouncedSwitch } from '@/app/commits/DebouncedSwitch';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { inSession, ofSession } from '@/app/session/Session';
import { ChannelType } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import { membersOnly } from './membersOnly';

const userSwitches = [
  'hiddenNearby',
  'hiddenMap',
  'hiddenOnline',
  'hiddenLocation',
  'hiddenIncity',
  'HiddenLikingList',
  'pushReply',
  'pushFollow',
  'pushUnfollow',
  'pushLike',
  'pushPost',
  'pushVisit',
  'pushNewNearby',
  'openPrivateAlbum',
  'preventSaveAvatarAlbum',
  'showVip',
] as const;

const privacySwitches = [
  'onlyAcceptVerifiedUserMsg',
  'disableReadReceiptForStranger',
  'StealthMode',
] as const;

export type UserSwitch = (typeof userSwitches)[number];
export type SwitchName = UserSwitch | (typeof privacySwitches)[number];

/** Notices that come as a conversation of their own: it is muted while they are off. */
const noticeChannels: { [Name in SwitchName]?: string } = {
  pushReply: systemAccounts.forwards,
  pushFollow: systemAccounts.followers,
  pushLike: systemAccounts.likes,
};

/**
 * Everything that the account can switch on and off, each held once: pages that show the same switch show the same.
 * It turns at once, is true on the server two seconds later, and turns back when the server refuses.
 */
export class AccountSwitches {
  private readonly switches: ReadonlyMap<SwitchName, DebouncedSwitch>;
  private readonly endings: (() => void)[];

  constructor(private readonly services: Services) {
    const { currentUser, device } = services;
    this.switches = new Map([
      ...userSwitches.map(
        (name) => [name, new DebouncedSwitch((isOn) => this.saveUser({ [name]: isOn }))] as const,
      ),
      ...privacySwitches.map(
        (name) => [name, new DebouncedSwitch((isOn) => this.savePrivacy({ [name]: isOn }))] as const,
      ),
    ]);
    this.endings = [
      autorun(() => {
        for (const name of userSwitches) this.switches.get(name)!.settle(currentUser.userSetting[name]);
      }),
      autorun(() => {
        for (const name of privacySwitches) this.switches.get(name)!.settle(currentUser.privacy[name]);
      }),
      // A phone may end an app that was left, and a switch that shows as turned must be.
      device.lifecycle.listen(() => void this.flush()),
    ];
  }

  async end(): Promise<void> {
    for (const end of this.endings) end();
    await this.flush();
  }

  isOn(name: SwitchName): boolean {
    return this.switches.get(name)!.isOn;
  }

  /** Who isn't a member is offered a membership in place of a switch that is for members. */
  turn(name: SwitchName, isOn: boolean): void {
    if (isOn && membersOnly.has(name) && !this.services.currentUser.isVip) void openNamedRoute('/me_vip_pop');
    else this.switches.get(name)!.turn(isOn);
  }

  /** Several at once, without a wait. False when the server refuses: then all stay as they were. */
  async turnOn(names: readonly UserSwitch[]): Promise<boolean> {
    const off = names.filter((name) => !this.isOn(name));
    return off.length === 0 || this.saveUser(Object.fromEntries(off.map((name) => [name, true])));
  }

  private async flush(): Promise<void> {
    await Promise.all([...this.switches.values()].map((one) => one.flush()));
  }

  private async saveUser(changes: { [Name in UserSwitch]?: boolean }): Promise<boolean> {
    if (!(await UserSetting.updateUserSetting(changes))) return false;
    const { cache, currentUser } = this.services;
    runInAction(() => Object.assign(currentUser.userSetting, changes));
    void cache.cacheReplyJson(
      'user_setting',
      messageToJsonMap(GetUserSettingRespSchema, currentUser.userSetting),
    );
    for (const name of Object.keys(changes) as UserSwitch[]) void this.muteNotices(name, !changes[name]);
    return true;
  }

  private async savePrivacy(
    changes: Parameters<typeof SnsSetting.updateUserPrivacySetting>[0],
  ): Promise<boolean> {
    const isSaved = await SnsSetting.updateUserPrivacySetting(changes);
    if (isSaved) runInAction(() => Object.assign(this.services.currentUser.privacy, changes));
    return isSaved;
  }

  private async muteNotices(name: UserSwitch, mute: boolean): Promise<void> {
    const channelId = noticeChannels[name];
    if (!channelId || !(await ImUser.setMute(mute, channelId))) return;
    const { imOf } = await import('@/im/service/imOf');
    await imOf(this.services).channels.saveChannel({ channelId, channelType: ChannelType.person, mute });
  }
}

export const switchesOf = ofSession((services) => new AccountSwitches(services));

export const useSwitches = inSession(switchesOf);
