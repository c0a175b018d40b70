import type { DescMessage, JsonObject, JsonValue, MessageShape } from '@bufbuild/protobuf';
import { create } from '@bufbuild/protobuf';
import { mergeProto3Json, messageToJsonMap } from '@/api/client/protoJson';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import type { Table } from '@/device/storage/Table';
import { refreshRelativeTimes } from './refreshRelativeTimes';
import { isUnsentKey } from './unsentKeys';

/** What clearing the cache leaves: it would cost the user a draft, a filter or a look at an empty page. */
const persistentKeys = ['profile', 'nearby_list', 'at_users_list', 'at_users_nearly'];
const persistentUserKeys = [
  '_filter_items',
  '_city_region',
  '_ban_info',
  '_my_block_list',
  '_my_post_list',
  '_security_sso_info',
  '_user_info',
];

/** The entry with the days on which all others were written. */
const WRITTEN = 'written';
/** The list of days gets large, so it isn't rewritten for each page that the user opens. */
const SAVE_DAYS_DELAY_MS = 60_000;
const MAX_AGE_DAYS = 30;
const dayOf = (time: number) => Math.floor(time / (24 * 60 * 60 * 1000));

/** An account's own entries. All others are copies of what everybody sees. */
const isOwn = (key: string) => persistentKeys.includes(key) || /^\d+_/.test(key);

/**
 * Copies of what the back end answered last, so that a page shows something the moment it opens. Losing an entry
 * costs nothing but a wait: a damaged one reads like a missing one, and a failed write leaves the old one.
 */
export class LocalCacheService {
  private writtenDays?: Promise<Record<string, number>>;
  private saveDaysTimer?: ReturnType<typeof setTimeout>;
  /** From a logout to the next login: what still arrives was meant for the account that has left. */
  private isClosed = false;

  constructor(
    private readonly replies: Table<string>,
    private readonly imUsers: Table<string>,
  ) {}

  async cacheReplyJson(key: string, value: JsonValue): Promise<void> {
    if (this.isClosed) return;
    // Before any `await`, so that the next read finds it.
    const writing = attempt(() => this.replies.write(new Map([[key, JSON.stringify(value)]])));
    if (!isOwn(key)) await this.recordWrite(key);
    await writing;
  }

  /** Deletes pages of others that weren't loaded for a month. The account's own entries stay. */
  async evictExpired(): Promise<void> {
    const [days, today] = [await this.loadWrittenDays(), dayOf(Date.now())];
    await attempt(async () => {
      const others = (await this.replies.keys()).filter((key) => key !== WRITTEN && !isOwn(key));
      // Unknown if the app was closed before it saved the day.
      for (const key of others) days[key] ??= today;
      const expired = others.filter((key) => days[key]! < today - MAX_AGE_DAYS);
      for (const key of expired) delete days[key];
      await this.replies.remove(expired);
      await this.saveWrittenDays();
    });
  }

  async readMap(key: string): Promise<JsonObject | undefined> {
    const value = await this.read(key);
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined;
  }

  async readCachedList(key: string): Promise<JsonValue[] | undefined> {
    const value = await this.read(key);
    return Array.isArray(value) ? value : undefined;
  }

  /** A cached reply as the message that it was; names that the message no longer has are ignored. */
  async readMessage<Schema extends DescMessage>(
    key: string,
    schema: Schema,
  ): Promise<MessageShape<Schema> | undefined> {
    const json = await this.readMap(key);
    return json && attempt(() => messageOf(schema, refreshRelativeTimes(json)));
  }

  /** The same for a list of messages. */
  async readMessages<Schema extends DescMessage>(
    key: string,
    schema: Schema,
  ): Promise<MessageShape<Schema>[] | undefined> {
    const list = await this.readCachedList(key);
    return list && attempt(() => list.map((json) => messageOf(schema, json)));
  }

  async remove(key: string): Promise<void> {
    await this.replies.remove([key]);
  }

  async removeAll(keys: RegExp): Promise<void> {
    await attempt(async () =>
      this.replies.remove((await this.replies.keys()).filter((key) => keys.test(key))),
    );
  }

  async clearExceptKept(userId: number): Promise<void> {
    this.writtenDays = undefined;
    const persistent = new Set([
      ...persistentKeys,
      ...persistentUserKeys.map((suffix) => `${userId}${suffix}`),
    ]);
    await attempt(async () =>
      this.replies.remove(
        (await this.replies.keys()).filter((key) => !persistent.has(key) && !isUnsentKey(key)),
      ),
    );
  }

  open(): void {
    this.isClosed = false;
  }

  async clearAccount(survives: (key: string) => boolean): Promise<void> {
    this.isClosed = true;
    this.writtenDays = undefined;
    await this.replies.remove((await this.replies.keys()).filter((key) => !survives(key)));
    await this.imUsers.remove(await this.imUsers.keys());
  }

  /** What the accounts have here of their own, to look for something in it. The pages of others fill many megabytes. */
  async ownTexts(): Promise<string> {
    const keys = (await this.replies.keys()).filter(isOwn);
    return (await Promise.all(keys.map((key) => this.replies.read(key)))).join();
  }

  async writeImUsers(users: ReadonlyMap<string, UserMetaExtended>): Promise<void> {
    if (this.isClosed || users.size === 0) return;
    const texts = new Map(
      [...users].map(([id, user]) => [id, JSON.stringify(messageToJsonMap(UserMetaExtendedSchema, user))]),
    );
    await attempt(() => this.imUsers.write(texts));
  }

  async readImUser(imUserId: string): Promise<UserMetaExtended | undefined> {
    return attempt(async () => {
      const text = await this.imUsers.read(imUserId);
      return text === undefined ? undefined : messageOf(UserMetaExtendedSchema, JSON.parse(text));
    });
  }

  private async recordWrite(key: string): Promise<void> {
    const [days, today] = [await this.loadWrittenDays(), dayOf(Date.now())];
    if (days[key] === today) return;
    days[key] = today;
    this.saveDaysTimer ??= setTimeout(() => {
      this.saveDaysTimer = undefined;
      if (!this.isClosed) void attempt(() => this.saveWrittenDays());
    }, SAVE_DAYS_DELAY_MS);
  }

  private loadWrittenDays(): Promise<Record<string, number>> {
    this.writtenDays ??= this.readMap(WRITTEN).then((days = {}) => days as Record<string, number>);
    return this.writtenDays;
  }

  private async saveWrittenDays(): Promise<void> {
    await this.replies.write(new Map([[WRITTEN, JSON.stringify(await this.loadWrittenDays())]]));
  }

  private async read(key: string): Promise<JsonValue | undefined> {
    return attempt(async () => {
      const text = await this.replies.read(key);
      return text === undefined ? undefined : JSON.parse(text);
    });
  }
}

/** A message of an older app may hold names that this one no longer has. */
const messageOf = <Schema extends DescMessage>(schema: Schema, json: JsonValue) =>
  mergeProto3Json(schema, create(schema), json, { ignoreUnknownFields: true });

async function attempt<Result>(operation: () => Result | Promise<Result>): Promise<Result | undefined> {
  try {
    return await operation();
  } catch {
    return undefined;
  }
}
