/*
 * Checks that message content survives the trip from typed object to JSON payload and back, and
 * that flat or malformed payloads still decode to usable values. Most cases build a payload, pass
 * it through the local `decode` and compare the result with content from a kind's `create`. The
 * last tests call `stripLocalPaths` and `parseJson` directly. No test changes shared data, so they
 * can run in any order.
 */
import { describe, expect, it } from 'vitest';
import {
  decodeContent,
  encodeMessagePayload,
  LocationContent,
  type MessageContent,
  ShareClubContent,
  SharePostContent,
  TextContent,
  VideoContent,
} from '.';
import { type JsonMap, parseJson } from './json';
import * as kinds from './kinds';
import { stripLocalPaths } from './payload';

/**
 * `decodeContent` picks the codec from its first argument, not from the payload, so the type has
 * to be passed separately.
 */
const decode = (payload: JsonMap) => decodeContent(payload.type as number, payload);

describe('the content of a message', () => {
  // Every export of `kinds` becomes a case, so a new kind is covered without a change here.
  // Initial values must survive too: `postType` starts as 0 and comes back as 0, because its
  // default of 1 replaces only an absent or null field.
  it.each(Object.entries(kinds))('of the kind %s is unchanged after encoding and decoding', (_, kind) => {
    const content = kind.create() as MessageContent;
    expect(decode(JSON.parse(encodeMessagePayload(content)))).toEqual(content);
  });

  const club = { id: 7, logo: 'l', name: 'n', address: 'a' };
  // In the first case `text` is a string, so decoding falls back to the top level. The video has
  // no height and gets 0, because the initial 100 applies only in `create`. The post's `type` of
  // 23 is the content type, so `postType` is read from its own key and becomes 1.
  it.each<[string, { flat: JsonMap; content: MessageContent }]>([
    [
      'a text',
      {
        flat: { type: 11, text: 'not an object', content: 'hi' },
        content: TextContent.create({ text: 'hi' }),
      },
    ],
    [
      'a video, whose cover has other keys',
      {
        flat: { type: 15, cover: 'c', width: 300, url: 'v' },
        content: VideoContent.create({ coverUrl: 'c', coverWidth: 300, coverHeight: 0, url: 'v' }),
      },
    ],
    [
      'a shared post without its type',
      { flat: { type: 23, id: 5 }, content: SharePostContent.create({ id: 5, postType: 1 }) },
    ],
    ['a shared place', { flat: { type: 25, ...club }, content: ShareClubContent.create(club) }],
  ])('is also decoded if its fields are at the top level of the payload (%s)', (_, { flat, content }) => {
    expect(decode(flat)).toEqual(content);
  });

  // Numeric strings are converted and fractions cut off, so 480.7 becomes 480, while a boolean
  // counts as 0. No kind has the number 22, so that content gets type -1 but keeps its reply.
  it.each([
    [
      'numbers as text, fractions and booleans',
      { type: 13, image: { width: '640', height: 480.7, isSensitive: true } },
      { width: 640, height: 480, isSensitive: 0 },
    ],
    [
      'coordinates as text, and a missing address',
      { type: 16, location: { lng: 116, lat: '39.9', name: 5 } },
      { lng: 116, lat: 39.9, name: '5', address: '' },
    ],
    ['null', { type: 12, emoji: { index: null, data: null } }, { index: 0, data: '' }],
    ['an object instead of text', { type: 11, text: { content: { nested: true } } }, { text: '' }],
    ['text instead of an object', { type: 99, cmd: null, param: 'x' }, { cmd: '', param: {} }],
    [
      'a quoted message of an unknown type',
      { type: 22, reply: { message_id: 9, payload: { type: 'x' } } },
      { type: -1, reply: { messageId: '9' } },
    ],
  ])('is decoded even if the payload contains %s', (_, payload, expected) => {
    expect(decode(payload)).toMatchObject(expected);
  });

  describe('with a quoted message', () => {
    const replyTo = (payload: MessageContent) => ({
      reply: { rootMid: '', messageId: '12', messageSeq: 3, fromUid: 'u', fromName: 'U', payload },
    });
    const first: MessageContent = TextContent.create({ text: 'first' });
    const second: MessageContent = { ...TextContent.create({ text: 'second' }), ...replyTo(first) };

    it('keeps the quoted message, formatting and mentions after encoding and decoding', () => {
      const reply: MessageContent = {
        ...second,
        entities: [{ offset: 0, length: 2, type: 'bold', value: '' }],
        mention: { all: true, uids: ['a'] },
      };
      expect(decode(JSON.parse(encodeMessagePayload(reply)))).toEqual(reply);
    });

    it('is sent without the older message that the quoted message itself quotes', () => {
      const third = { ...TextContent.create({ text: 'third' }), ...replyTo(second) };
      const sent = JSON.parse(encodeMessagePayload(third));
      // `encodeReply` runs only the codec of the quoted message, which writes the kind's own
      // fields and no `reply`.
      expect(sent.reply.payload).toEqual({ type: 11, text: { content: 'second' } });
    });
  });

  it('can be cloned even if it contains 3000 quoted messages nested inside each other', () => {
    let payload: JsonMap = { type: 11, content: 'last' };
    for (let level = 0; level < 3000; level++) {
      // Each pass wraps the previous payload, so 2999 ends up outermost. Decoding keeps ten
      // quotes, 2998 down to 2989, and drops the rest.
      payload = { type: 11, content: `${level}`, reply: { payload } };
    }
    const content = decode(payload);
    expect(structuredClone(content)).toMatchObject({ text: '2999', reply: { payload: { text: '2998' } } });
  });

  it('contains whole-number coordinates with a decimal point, such as 116.0, after encoding', () => {
    // The name holds text that looks like a coordinate. Its quotes are escaped in the JSON, so the
    // pattern skips it.
    const text = encodeMessagePayload(LocationContent.create({ lng: 116, lat: -39.5, name: '{"lng":116}' }));
    expect(text).toContain('"lng":116.0,"lat":-39.5,');
    expect(JSON.parse(text).location.name).toBe('{"lng":116}');
  });
});

it('stripLocalPaths removes local file paths at any depth', () => {
  const flame = { url: 'u', localPath: '/secret' };
  const payload = { flame, list: [{ coverLocalPath: '/x', other: 1 }] };
  expect(stripLocalPaths(payload)).toEqual({ flame: { url: 'u' }, list: [{ other: 1 }] });
});

describe('parseJson', () => {
  it('returns 64-bit ids as strings, because numbers would lose digits', () => {
    // `small` has 16 digits but is a safe integer, so it stays a number. `real` has a decimal
    // point, and the digits in `t` belong to a string token, so both stay unchanged.
    const text =
      '{"id":9223372036854775807,"small":1234567890123456,"real":0.5000000000000001,"t":"a\\"18446744073709551615"}';
    expect(parseJson(text)).toEqual({
      id: '9223372036854775807',
      small: 1234567890123456,
      real: 0.5000000000000001,
      t: 'a"18446744073709551615',
    });
  });

  it('throws for an unterminated string of 100,000 characters without hanging', () => {
    // The 16 digits at the end matter: without them, `parseJson` would never reach its slow
    // pattern, even if its first `JSON.parse` didn't throw.
    expect(() => parseJson(`{"a":"${'a'.repeat(100_000)}1234567890123456`)).toThrow(SyntaxError);
  });
});
