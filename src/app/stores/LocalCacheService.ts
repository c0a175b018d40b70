import {
  create,
  type DescMessage,
  type JsonObject,
  type JsonValue,
  type MessageShape,
} from '@bufbuild/protobuf';
import { mergeProto3Json, messageToJsonMap } from '@/api/client/protoJson';
import { type UserMetaExtended, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import type { Table } from '@/device/storage/Table';
import { isAccountKey, survivesClearing } from './cacheKeys';
import { isJsonObject, readJson } from './readJson';
import { refreshRelativeTimes } from './refreshRelativeTimes';
import { WRITTEN_DAYS_KEY, WrittenDays } from './WrittenDays';

/**
 * Caches the server's latest replies, so that pages can show something immediately. Also caches the people
 * with whom the user chats, by their IM ids. Damaged entries count as missing, and write errors are ignored.
 */
export class LocalCacheService {
  private readonly writtenDays: WrittenDays;
  /** False between a logout and the next login. Replies that arrive then belong to the previous account. */
  private isOpen = true;

  constructor(
    private readonly replies: Table<string>,
    private readonly imUsers: Table<string>,
  ) {
    this.writtenDays = new WrittenDays(replies);
  }

  async cacheReplyJson(key: string, value: JsonValue): Promise<void> {
    if (!this.isOpen) return;
    // The write starts before the first `await`, so that the next read finds the new value.
    const writing = ignoreErrors(() => this.replies.write(new Map([[key, JSON.stringify(value)]])));
    if (!isAccountKey(key)) await this.writtenDays.record(key);
    await writing;
  }

  /** Removes public data that hasn't been loaded for a month. Account data stays in the cache. */
  async evictExpired(): Promise<void> {
    await ignoreErrors(async () => {
      const publicKeys = (await this.replies.keys()).filter(
        (key) => key !== WRITTEN_DAYS_KEY && !isAccountKey(key),
      );
      await this.writtenDays.removeExpired(publicKeys);
    });
  }

  async readMap(key: string): Promise<JsonObject | undefined> {
    const value = await readJson(this.replies, key);
    return isJsonObject(value) ? value : undefined;
  }

  async readCachedList(key: string): Promise<JsonValue[] | undefined> {
    const value = await readJson(this.replies, key);
    return Array.isArray(value) ? value : undefined;
  }

  /** Returns a cached reply as a Protobuf message. Fields that no longer exist in the schema are ignored. */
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
    await ignoreErrors(() => this.replies.remove([key]));
  }

  async removeMatching(keys: RegExp): Promise<void> {
    await ignoreErrors(() => this.removeExcept((key) => !keys.test(key)));
  }

  /** Clears the cache at the user's request, except for entries that the user would miss. */
  async clearExceptKept(userId: number): Promise<void> {
    this.writtenDays.reset();
    await ignoreErrors(() => this.removeExcept(survivesClearing(userId)));
  }

  /** Call this when a user logs in. */
  open(): void {
    this.isOpen = true;
  }

  /**
   * Removes the account's data when the user logs out. Nothing is cached until the next login. Unlike the
   * other methods, rejects if the phone can't remove the data, because the next user could see it.
   */
  async clearAccount(survives: (key: string) => boolean): Promise<void> {
    this.isOpen = false;
    this.writtenDays.reset();
    await this.removeExcept(survives);
    await this.imUsers.remove(await this.imUsers.keys());
  }

  /**
   * Returns the entries of all accounts as one string, in which the caller searches for references to files.
   * Public data is left out, because it can be many megabytes large.
   */
  async accountTexts(): Promise<string> {
    const keys = (await this.replies.keys()).filter(isAccountKey);
    return (await Promise.all(keys.map((key) => this.replies.read(key)))).join();
  }

  async writeImUsers(users: ReadonlyMap<string, UserMetaExtended>): Promise<void> {
    if (!this.isOpen || users.size === 0) return;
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

  private async removeExcept(survives: (key: string) => boolean): Promise<void> {
    const removed = (await this.replies.keys()).filter((key) => !survives(key));
    await this.replies.remove(removed);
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
