/*
 * Builds accessors that read or write a field of a message whose type is known only at run time. A
 * message carries just its type name, so each access looks up the schema in `registry`, picks the
 * field there by position or number, and then reads it or hands the new value to protobuf's
 * checked reflection. The tables of positions drive both the generated functions and their static
 * types, so one new entry adds both.
 */
import {
  create,
  createRegistry,
  type DescField,
  type DescMessage,
  isMessage,
  type Message,
} from '@bufbuild/protobuf';
import { reflect } from '@bufbuild/protobuf/reflect';
import type { Timestamp } from '@bufbuild/protobuf/wkt';
import { file_club_v1_club } from '@/api/schema/gen/club/v1/club_pb';
import * as feed from '@/api/schema/gen/feed/v1/feed_pb';
import * as im from '@/api/schema/gen/im/v1/im_pb';
import * as imrisk from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import { file_pay_v1_pay } from '@/api/schema/gen/pay/v1/pay_pb';
import * as product from '@/api/schema/gen/product/v1/product_pb';
import * as search from '@/api/schema/gen/search/v1/search_pb';
import { file_sns_v1_sns } from '@/api/schema/gen/sns/v1/sns_pb';
import * as system from '@/api/schema/gen/system/v1/system_pb';
import { file_third_v1_third } from '@/api/schema/gen/third/v1/third_pb';
import { file_track_v1_track } from '@/api/schema/gen/track/v1/track_pb';
import * as user from '@/api/schema/gen/user/v1/user_pb';

/** What a field holds, by the kind that an accessor has in its name. */
interface Kinds {
  Bool: boolean;
  Double: number;
  Int: number;
  Int64: bigint;
  String: string;
}

/**
 * `as const` keeps the positions as literal types, from which `Getters` forms names such as
 * `getBoolField0`. The kind sets only the static result type: `getBoolField0` and `getIntField0`
 * read position 0 in the same way, so the caller must know what the field holds.
 */
const readable = {
  Bool: [0, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 30],
  Double: [0, 1, 2, 4, 5],
  Int: [0, 1, 2, 3, 6, 8, 11],
  Int64: [0, 1, 2, 4, 8],
  String: [1, 2, 3, 4, 5, 6, 12],
} as const;

/** A letter after the position makes another name for the same accessor. */
const writable = {
  setDoubleField: [0, 1, 2, 4, 5, 6, 7, 8, 9],
  setIntField: [0, 1, '1B', '1C', 2, '2B', 3, 4, 8, 11],
  setStringField: [6],
  // Any single value. One list a line would hide the order.
  // biome-ignore format: keeps the names of a position together
  setField: [
    0, '0C', 1, '1B', 2, '2B', '2C', 3, '3B', '3C', 4, 5, '5B', 6, 7, '7B', 8, '9B', '9C', 10, '10B',
    11, 12, 13, 14, 15, 30,
  ],
} as const;

/**
 * These are field numbers from the schema, not positions, so reordering the fields doesn't affect
 * them.
 */
const writableByNumber = [1, 2, 5, 6, 7, 12, 19, 20] as const;

type Getters = {
  [Kind in keyof Kinds as `get${Kind}Field${(typeof readable)[Kind][number]}`]: (
    message: Message,
  ) => Kinds[Kind];
};
/**
 * Values are `unknown` because the schema decides at run time what fits. The prefix adds no check:
 * `setIntField1` and `setField1` do the same.
 */
type Setters = {
  [Name in keyof typeof writable as `${Name}${(typeof writable)[Name][number]}`]: (
    message: Message,
    value: unknown,
  ) => void;
} & Record<`setFieldByTag${(typeof writableByNumber)[number]}`, (message: Message, value: unknown) => void>;

/**
 * Reads and writes a field of any back-end message by its position in the schema, counted from 0 (not by its
 * number). For code that handles messages of many kinds alike; a page that knows its message uses field names.
 */
export const fields = {
  ...(simpleAccessors() as Getters & Setters),
  readMessageBool1: at<boolean>(1),
  readMessageInt4: at<number>(4),
  readMessageInt5: at<number>(5),
  readMessageString10: at<string>(10),

  getChannelTypeField7: at<im.ChannelType>(7),
  getUserStatusField0: at<user.UserStatus>(0),
  getUserStatusField1: at<user.UserStatus>(1),
  getUserBanTypeField0: at<user.UserBanType>(0),
  getMessageExtraField11: at<im.MessageExtra>(11),
  getImageCheckResultField0: at<imrisk.ImageCheckResult>(0),
  getImageCheckResultField1: at<imrisk.ImageCheckResult>(1),
  getTimestampField3: at<Timestamp>(3),

  getConversationInfoList0: at<im.ConversationInfo[]>(0),
  getMessageInfoList3: at<im.MessageInfo[]>(3),
  getMessageExtraList0: at<im.MessageExtra[]>(0),
  getCmdMessageList0: at<im.CmdMessage[]>(0),
  getUserBaseList0: at<search.UserBase[]>(0),
  getClubInfoList0: at<search.ClubInfo[]>(0),
  getShadowInfoList0: at<product.ShadowInfo[]>(0),
  getActivityItemList0: at<product.ActivityItem[]>(0),
  getPostPublicInfoList1: at<feed.PostPublicInfo[]>(1),
  getLocalFeedInfoList0: at<feed.LocalFeedInfo[]>(0),
  getUserContactItemWithIconList0: at<user.UserContactItemWithIcon[]>(0),
  getCallingUserInfoList0: at<search.CallingUserInfo[]>(0),
  getLanguageList0: at<system.Language[]>(0),
  getFriendshipPurposeList7: at<user.FriendshipPurpose[]>(7),
  getStringList0: at<string[]>(0),
  getStringList2: at<string[]>(2),
  getIntList8: at<number[]>(8),

  setZoneCode86Field1: (message: Message) => write(message, fieldAt(message, 1), '86'),
  setImBucketField2: (message: Message) => write(message, fieldAt(message, 2), 'quon-im'),
};

/**
 * Runs while `fields` is being built, so the tables must be declared above it. `registry` may
 * follow below, because it's read only when an accessor is called.
 */
function simpleAccessors(): Record<string, unknown> {
  const accessors: Record<string, unknown> = {};
  for (const [kind, positions] of Object.entries(readable)) {
    for (const position of positions) accessors[`get${kind}Field${position}`] = at(position);
  }
  for (const [name, places] of Object.entries(writable)) {
    for (const place of places) {
      // Drops the letter: '2B' gives 2, so `setField2B` writes the same field as `setField2`.
      const position = Number.parseInt(String(place), 10);
      accessors[name + place] = (message: Message, value: unknown) =>
        write(message, fieldAt(message, position), value);
    }
  }
  for (const number of writableByNumber) {
    accessors[`setFieldByTag${number}`] = (message: Message, value: unknown) =>
      write(message, fieldNumbered(message, number), value);
  }
  return accessors;
}

function at<Value>(position: number): (message: Message) => Value {
  return (message) => {
    const field = fieldAt(message, position);
    const value = (message as unknown as Record<string, unknown>)[field.localName];
    // An unset part reads as a new empty message that isn't attached to its parent. Changes to it
    // are lost unless a setter stores it.
    if (field.fieldKind === 'message') return (value ?? create(field.message)) as Value;
    // Lists and maps are the message's own objects, so changing them changes the message.
    if (field.fieldKind === 'list' || field.fieldKind === 'map') return value as Value;
    // Reflection gives the default for an unset field, such as 0 or '', and returns a 64-bit
    // integer as bigint even if the message stores it as a string.
    return reflect(schemaOf(message), message).get(field) as Value;
  };
}

/** Throws, and changes nothing, when the value isn't one that the field can hold. */
function write(message: Message, field: DescField, value: unknown): void {
  if (field.fieldKind === 'list') throw new Error('repeating field (use get + .add())');
  // Reflection accepts a nested message only in its reflected form. A message of another type
  // stays unwrapped, so `set` refuses it.
  const isPart = field.fieldKind === 'message' && isMessage(value, field.message);
  const checked = isPart ? reflect(field.message, value) : value;
  reflect(schemaOf(message), message).set(field, checked as never);
}

/**
 * A position counts along the schema's field list, so inserting a field in the middle moves the
 * later ones to other accessors. A position past the end throws.
 */
function fieldAt(message: Message, position: number): DescField {
  const field = schemaOf(message).fields[position];
  if (!field) throw new Error(`${message.$typeName} has no field at position ${position}`);
  return field;
}

function fieldNumbered(message: Message, number: number): DescField {
  const field = schemaOf(message).fields.find((candidate) => candidate.number === number);
  if (!field) throw new Error(`tag ${number} not defined in ${message.$typeName}`);
  return field;
}

/**
 * Messages of a schema file that isn't listed here make the accessors throw, so a new back-end
 * package must be added.
 */
const registry = createRegistry(
  file_club_v1_club,
  feed.file_feed_v1_feed,
  im.file_im_v1_im,
  imrisk.file_imrisk_v1_imrisk,
  file_pay_v1_pay,
  product.file_product_v1_product,
  search.file_search_v1_search,
  file_sns_v1_sns,
  system.file_system_v1_system,
  file_third_v1_third,
  file_track_v1_track,
  user.file_user_v1_user,
);

function schemaOf(message: Message): DescMessage {
  const schema = registry.getMessage(message.$typeName);
  if (!schema) throw new Error(`${message.$typeName} is no message of the back end`);
  return schema;
}
