import { create } from '@bufbuild/protobuf';
import { runInAction } from 'mobx';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { ChannelManager } from '@/im/client/messages/ChannelManager';
import { ChannelType } from '@/im/client/store/records';
import type { People } from '@/people/People';
import type { Person } from '@/people/Person';

export interface CachedProfilesContext {
  people: People;
  cache: LocalCacheService;
  channels: Pick<ChannelManager, 'saveChannels'>;
  reportError(error: unknown): void;
  /** Aborted when the user logs out. */
  signal: AbortSignal;
}

/**
 * The cached profiles of people whom the user chats with. Whenever such a person changes, updates the cache, and
 * the name and picture of the chat with them.
 */
export class CachedProfiles {
  /** The IM uids of people whose profile was restored from the cache or loaded from the server. */
  private readonly loaded = new Set<string>();
  /** People whose changes haven't been written to the cache yet. */
  private readonly unsaved = new Map<string, Person>();
  private readonly stopListening: () => void;

  constructor(private readonly context: CachedProfilesContext) {
    this.stopListening = context.people.subscribe((person) => {
      if (this.has(person.imUid)) this.saveSoon(person);
    });
  }

  has(uid: string): boolean {
    return this.loaded.has(uid);
  }

  /** Shows people as they were when the cache was last written. Returns the uids of those who aren't cached. */
  async restore(uids: readonly string[]): Promise<string[]> {
    const missing = [...new Set(uids)].filter((uid) => uid !== '' && !this.has(uid));
    const { people, cache, signal } = this.context;
    const cached = await Promise.all(missing.map((uid) => cache.readImUser(uid)));
    if (signal.aborted) return [];
    runInAction(() => {
      missing.forEach((imUid, index) => {
        const user = cached[index];
        if (!user) return;
        people.merge({ ...user, imUid }, FROM_CACHE);
        this.loaded.add(imUid);
      });
    });
    return missing.filter((_, index) => !cached[index]);
  }

  /** Call this after the server's reply about a person was merged into `People`. */
  add(uid: string): void {
    if (this.has(uid)) return;
    this.loaded.add(uid);
    this.saveSoon(this.context.people.getByImUid(uid));
  }

  end(): void {
    this.stopListening();
  }

  /** Saves a changed profile. Profiles that change at the same time are saved together. */
  private saveSoon(person: Person): void {
    this.unsaved.set(person.imUid, person);
    if (this.unsaved.size === 1) queueMicrotask(() => this.save().catch(this.context.reportError));
  }

  private async save(): Promise<void> {
    const { cache, channels, signal } = this.context;
    const people = [...this.unsaved.values()];
    this.unsaved.clear();
    if (signal.aborted) return;
    await Promise.all([
      cache.writeImUsers(new Map(people.map((person) => [person.imUid, recordOf(person)]))),
      channels.saveChannels(
        people.map(({ imUid, nickname, avatar, alias }) => ({
          channelId: imUid,
          channelType: ChannelType.person,
          channelName: nickname,
          channelRemark: alias,
          avatar,
        })),
      ),
    ]);
  }
}

function recordOf(person: Person): UserMetaExtended {
  const { alias, isMember, vipLevel } = person;
  const hidesMembership = isMember && vipLevel === 0;
  return create(UserMetaExtendedSchema, {
    ...person,
    remark: alias,
    // `Person` doesn't contain the level of members who hide it. Any level above 0 marks them as members.
    vipLevel: hidesMembership ? 1 : vipLevel,
    showVip: !hidesMembership,
  });
}
