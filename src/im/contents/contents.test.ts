import { describe, expect, it } from 'vitest';
import {
  decodeContent,
  encodeMessagePayload,
  FlameContent,
  LocationContent,
  type MessageContent,
  SharePostContent,
  TextContent,
  VideoContent,
} from '.';
import { type JsonMap, parseJson } from './json';
import * as kinds from './kinds';
import { stripLocalPaths } from './payload';

const decode = (payload: JsonMap) => decodeContent(payload.type as number, payload);

describe('message contents', () => {
  it.each(Object.entries(kinds))('%s is unchanged after encoding and decoding', (_, kind) => {
    const content = kind.create() as MessageContent;
    expect(decode(JSON.parse(encodeMessagePayload(content)))).toEqual(content);
  });

  it('a payload with all fields at the top level is decoded like one with a nested object', () => {
    const club = { id: 7, logo: 'l', name: 'n', address: 'a' };
    expect(decode({ type: 25, shareClub: club })).toEqual(decode({ type: 25, ...club }));
    expect(decode({ type: 11, text: 'not an object', content: 'hi' })).toEqual(
      TextContent.create({ text: 'hi' }),
    );
    const nested = decode({ type: 15, video: { coverUrl: 'c', coverWidth: 300, url: 'v' } });
    expect(nested).toEqual(VideoContent.create({ coverUrl: 'c', coverWidth: 300, coverHeight: 0, url: 'v' }));
    expect(decode({ type: 15, cover: 'c', width: 300, url: 'v' })).toEqual(nested);
    expect(decode({ type: 23, id: 5 })).toEqual(SharePostContent.create({ id: 5, postType: 1 }));
  });

  it.each([
    [
      { type: 13, image: { width: '640', height: 480.7, isSensitive: true } },
      { width: 640, height: 480, isSensitive: 0 },
    ],
    [
      { type: 16, location: { lng: 116, lat: '39.9', name: 5 } },
      { lng: 116, lat: 39.9, name: '5', address: '' },
    ],
    [
      { type: 12, emoji: { index: null, data: null } },
      { index: 0, data: '' },
    ],
    [{ type: 11, text: { content: { nested: true } } }, { text: '' }],
    [
      { type: 99, cmd: null, param: 'x' },
      { cmd: '', param: {} },
    ],
    [
      { type: 22, reply: { message_id: 9, payload: { type: 'x' } } },
      { type: -1, reply: { messageId: '9' } },
    ],
  ])('invalid fields are converted or read as empty: %j', (payload, expected) => {
    expect(decode(payload)).toMatchObject(expected);
  });

  it('an encoded reply includes entities, mentions and the quoted message, but not what that message quoted', () => {
    const first = TextContent.create({ text: 'first' });
    const reply = { rootMid: '', messageId: '12', messageSeq: 3, fromUid: 'u', fromName: 'U' };
    const second: MessageContent = {
      ...TextContent.create({ text: 'second' }),
      reply: { ...reply, payload: first },
    };
    const third: MessageContent = {
      ...TextContent.create({ text: 'third' }),
      reply: { ...reply, payload: second },
      entities: [{ offset: 0, length: 2, type: 'bold', value: '' }],
      mention: { all: true, uids: ['a'] },
    };
    const sent = JSON.parse(encodeMessagePayload(third));
    expect(sent.reply.payload).toEqual({ type: 11, text: { content: 'second' } });
    expect(decode(sent)).toEqual({
      ...third,
      reply: { ...reply, payload: TextContent.create({ text: 'second' }) },
    });
  });

  it('3000 nested quotes are cut off, so that the content can be cloned', () => {
    let payload: JsonMap = { type: 11, content: 'last' };
    for (let level = 0; level < 3000; level++)
      payload = { type: 11, content: `${level}`, reply: { payload } };
    const content = decode(payload);
    expect(structuredClone(content)).toMatchObject({ text: '2999', reply: { payload: { text: '2998' } } });
  });

  it('whole degrees are written with a decimal point, except inside texts', () => {
    const text = encodeMessagePayload(LocationContent.create({ lng: 116, lat: -39.5, name: '{"lng":116}' }));
    expect(text).toContain('"lng":116.0,"lat":-39.5,');
    expect(JSON.parse(text).location.name).toBe('{"lng":116}');
  });

  it('stripLocalPaths removes local file paths at any depth', () => {
    const content: MessageContent = FlameContent.create({ url: 'u', localPath: '/secret' });
    const payload = {
      list: [{ coverLocalPath: '/x', kept: 1 }],
      ...JSON.parse(encodeMessagePayload(content)),
    };
    expect(stripLocalPaths(payload)).toEqual({ list: [{ kept: 1 }], type: 17, flame: { url: 'u' } });
  });
});

describe('parseJson', () => {
  it('returns 64-bit ids as text with all their digits', () => {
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
    expect(() => parseJson(`{"a":"${'a'.repeat(100_000)}1234567890123456`)).toThrow(SyntaxError);
  });
});
