import type { DescMessage, JsonObject, JsonValue, MessageShape } from '@bufbuild/protobuf';
import { create } from '@bufbuild/protobuf';
import { mergeProto3Json, messageToJsonMap } from '@/api/client/protoJson';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import type { Table } from '@/device/storage/Table';
import { refreshRelativeTimes } from './refreshRelativeTimes';
import { isUnsentKey } from './unsentKeys';

/** Entries that stay when the user clears the cache: the user would miss them, or see an empty page. */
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
const WRITTEN_DAYS_KEY = 'written';
/** The list of days gets large, so it isn't rewritten for each page that the user opens. */
const SAVE_DAYS_DELAY_MS = 60_000;
const MAX_AGE_DAYS = 30;
const dayOf = (time: number) => Math.floor(time / (24 * 60 * 60 * 1000));

/** Whether the entry belongs to an account. All other entries are copies of public data. */
const isAccountKey = (key: string) => persistentKeys.includes(key) || /^\d+_/.test(key);

/**
 * Caches the server's latest replies, so that pages can show something immediately. The cache may lose entries:
 * damaged ones count as missing, and errors while writing are ignored.
 */
export class LocalCacheService {
  private writtenDays?: Promise<Record<string, number>>;
  private saveDaysTimer?: ReturnType<typeof setTimeout>;
  /** True from a logout to the next login. Replies that still arrive then belong to the previous account. */
  private isClosed = false;

  constructor(
    private readonly replies: Table<string>,
    private readonly imUsers: Table<string>,
  ) {}

  async cacheReplyJson(key: string, value: JsonValue): Promise<void> {
    if (this.isClosed) return;
    // Before any `await`, so that the next read finds it.
    const writing = ignoreErrors(() => this.replies.write(new Map([[key, JSON.stringify(value)]])));
    if (!isAccountKey(key)) await this.recordWrite(key);
    await writing;
  }

  /** Deletes pages of others that weren't loaded for a month. The account's own entries stay. */
  async evictExpired(): Promise<void> {
    const [days, today] = [await this.loadWrittenDays(), dayOf(Date.now())];
    await ignoreErrors(async () => {
      const others = (await this.replies.keys()).filter(
        (key) => key !== WRITTEN_DAYS_KEY && !isAccountKey(key),
      );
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

  /** Returns a cached reply as a message. Fields that the message no longer has are ignored. */
  async readMessage<Schema extends DescMessage>(
    key: string,
    schema: Schema,
  ): Promise<MessageShape<Schema> | undefined> {
    const json = await this.readMap(key);
    return json && ignoreErrors(() => parseMessage(schema, refreshRelativeTimes(json)));
  }

  async readMessages<Schema extends DescMessage>(
    key: string,
    schema: Schema,
  ): Promise<MessageShape<Schema>[] | undefined> {
    const list = await this.readCachedList(key);
    return list && ignoreErrors(() => list.map((json) => parseMessage(schema, json)));
  }

  async remove(key: string): Promise<void> {
    await this.replies.remove([key]);
  }

  async removeAll(keys: RegExp): Promise<void> {
    await ignoreErrors(async () =>
      this.replies.remove((await this.replies.keys()).filter((key) => keys.test(key))),
    );
  }

  async clearExceptKept(userId: number): Promise<void> {
    this.writtenDays = undefined;
    const persistent = new Set([
      ...persistentKeys,
      ...persistentUserKeys.map((suffix) => `${userId}${suffix}`),
    ]);
    await ignoreErrors(async () =>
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

  /**
   * Returns the entries of all accounts as one text, to find the files that they mention. Public data is left out,
   * because it can have many megabytes.
   */
  async accountTexts(): Promise<string> {
    const keys = (await this.replies.keys()).filter(isAccountKey);
    return (await Promise.all(keys.map((key) => this.replies.read(key)))).join();
  }

  async writeImUsers(users: ReadonlyMap<string, UserMetaExtended>): Promise<void> {
    if (this.isClosed || users.size === 0) return;
    const texts = new Map(
      [...users].map(([id, user]) => [id, JSON.stringify(messageToJsonMap(UserMetaExtendedSchema, user))]),
    );
    await ignoreErrors(() => this.imUsers.write(texts));
  }

  async readImUser(imUserId: string): Promise<UserMetaExtended | undefined> {
    return ignoreErrors(async () => {
      const text = await this.imUsers.read(imUserId);
      return text === undefined ? undefined : parseMessage(UserMetaExtendedSchema, JSON.parse(text));
    });
  }

  private async recordWrite(key: string): Promise<void> {
    const [days, today] = [await this.loadWrittenDays(), dayOf(Date.now())];
    if (days[key] === today) return;
    days[key] = today;
    this.saveDaysTimer ??= setTimeout(() => {
      this.saveDaysTimer = undefined;
      if (!this.isClosed) void ignoreErrors(() => this.saveWrittenDays());
    }, SAVE_DAYS_DELAY_MS);
  }

  private loadWrittenDays(): Promise<Record<string, number>> {
    this.writtenDays ??= this.readMap(WRITTEN_DAYS_KEY).then((days = {}) => days as Record<string, number>);
    return this.writtenDays;
  }

  private async saveWrittenDays(): Promise<void> {
    await this.replies.write(new Map([[WRITTEN_DAYS_KEY, JSON.stringify(await this.loadWrittenDays())]]));
  }

  private async read(key: string): Promise<JsonValue | undefined> {
    return ignoreErrors(async () => {
      const text = await this.replies.read(key);
      return text === undefined ? undefined : JSON.parse(text);
    });
  }
}

/** Ignores unknown fields, because an older version of the app may have cached the message. */
const parseMessage = <Schema extends DescMessage>(schema: Schema, json: JsonValue) =>
  mergeProto3Json(schema, create(schema), json, { ignoreUnknownFields: true });

async function ignoreErrors<Result>(operation: () => Result | Promise<Result>): Promise<Result | undefined> {
  try {
    return await operation();
  } catch {
    return undefined;
  }
}
