import { create, type DescMessage, fromBinary, type MessageInitShape, toBinary } from '@bufbuild/protobuf';
import { describe, expect, it } from 'vitest';
import { mergeProto3Json, messageToJsonMap } from '@/api/client/protoJson';
import { Club } from './gen/club/v1/club_pb';
import {
  CmdMessageSchema,
  CmdType,
  DeleteMessageReqSchema,
  MessageExtraSchema,
  MessageInfoSchema,
} from './gen/im/v1/im_pb';
import { WechatAppPayReplySchema } from './gen/pay/v1/pay_pb';
import { ClubInfoSchema, QueryMapHomeReqSchema, UserRole } from './gen/search/v1/search_pb';
import { GetUserPrivacySettingResponseSchema, SdReplySchema } from './gen/sns/v1/sns_pb';
import {
  FirstSyncUserInfoReqSchema,
  GetAllowedUserListReqSchema,
  GetHomepageReqSchema,
  UpdateInfoReqSchema,
  UpdateUserSettingReqSchema,
} from './gen/user/v1/user_pb';

/**
 * Encodes a message, so that tests can compare it with bytes that were written by hand. Other tests can't
 * find a wrong field number, because the client and the simulated server share the schema files.
 */
function bytes<Desc extends DescMessage>(schema: Desc, values: MessageInitShape<Desc>): string {
  return Buffer.from(toBinary(schema, create(schema, values))).toString('hex');
}

it.each([
  [
    'fields with gaps between their numbers',
    bytes(FirstSyncUserInfoReqSchema, { Lng: 1, Lat: 2 }),
    '39000000000000f03f410000000000000040',
  ],
  ['a message whose first field has the number 2', bytes(GetAllowedUserListReqSchema, { size: 20 }), '1814'],
  ['packed enums', bytes(QueryMapHomeReqSchema, { role: [UserRole.Tp, UserRole.Side] }), '32020106'],
  ['packed numbers', bytes(UpdateInfoReqSchema, { language: [1, 2] }), '9201020102'],
  [
    'packed ids that are strings in the code',
    bytes(DeleteMessageReqSchema, { messageIds: ['1', '300'] }),
    '1a0301ac02',
  ],
  ['the id of the partner’s message', bytes(MessageExtraSchema, { peerMessageId: '5' }), '5805'],
  ['a map', bytes(SdReplySchema, { mentions: { a: 3 } }), '7a050a01611003'],
  ['an order', bytes(WechatAppPayReplySchema, { orderInfo: { appId: 'a', sign: 'b' } }), '1206120161420162'],
  ['an explicit false', bytes(UpdateUserSettingReqSchema, { pushLike: false }), '5000'],
  ['an explicit 0', bytes(GetHomepageReqSchema, { sourceId: 1, shadowNumber: 0 }), '08011000'],
  ['a missing optional number', bytes(GetHomepageReqSchema, { sourceId: 1 }), '0801'],
])('the app encodes %s as the server expects', (_, actual, expected) => {
  expect(actual).toBe(expected);
});

it('64-bit integers above 2^53 stay exact, both in binary form and in JSON', () => {
  const message = create(MessageInfoSchema, {
    messageId: '9007199254740993',
    messageSeq: 9007199254740995n,
    extra: { version: -9007199254740993n },
  });
  expect(fromBinary(MessageInfoSchema, toBinary(MessageInfoSchema, message))).toEqual(message);
  const json = JSON.parse(JSON.stringify(messageToJsonMap(MessageInfoSchema, message)));
  expect(json).toEqual({
    messageId: '9007199254740993',
    messageSeq: '9007199254740995',
    extra: { version: '-9007199254740993' },
  });
  expect(mergeProto3Json(MessageInfoSchema, create(MessageInfoSchema), json)).toEqual(message);
});

it('JSON uses the same field names as in older versions of the app', () => {
  const privacy = create(GetUserPrivacySettingResponseSchema, { StealthMode: true });
  expect(messageToJsonMap(GetUserPrivacySettingResponseSchema, privacy)).toEqual({ StealthMode: true });

  const place = (json: object) => mergeProto3Json(ClubInfoSchema, create(ClubInfoSchema), { ...json });
  expect(place({ locationAddress: 'Bund' })).toEqual(place({ location_Address: 'Bund' }));
  expect(messageToJsonMap(ClubInfoSchema, place({ locationAddress: 'Bund' }))).toEqual({
    locationAddress: 'Bund',
  });

  const command = create(CmdMessageSchema, { cmd: CmdType.PayCoin, param: { coin: 3 } });
  expect(messageToJsonMap(CmdMessageSchema, command)).toEqual({ cmd: 'PayCoin', param: { coin: 3 } });
});

describe('JSON with unknown fields', () => {
  const json = { name: 'Bar', stars: 5, status: 'CLUB_STATUS_CLOSED_FOR_GOOD' };
  const parse = (options?: { ignoreUnknownFields: boolean }) =>
    mergeProto3Json(ClubInfoSchema, create(ClubInfoSchema), json, options);

  it('can be parsed if `ignoreUnknownFields` is set', () => {
    expect(parse({ ignoreUnknownFields: true })).toMatchObject({ name: 'Bar', status: 0 });
  });

  it('is rejected by default', () => {
    expect(() => parse()).toThrow('stars');
  });
});

it('the method `shareClub` keeps its lower-case s, because the server expects this spelling', () => {
  expect(Club.method.shareClub.name).toBe('shareClub');
});
