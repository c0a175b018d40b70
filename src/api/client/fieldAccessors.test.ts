/*
 * Checks the accessors on generated messages from three schema files: reading by position,
 * defaults for unset fields, and writes that fail without changing the message.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { GetDetailReplySchema } from '@/api/schema/gen/feed/v1/feed_pb';
import { MessageInfoSchema, ReadMessageReqSchema } from '@/api/schema/gen/im/v1/im_pb';
import { GetCallInfoByUserReplySchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { fields } from './fieldAccessors';

it('goes by position, not by number, and reads unset fields without setting them', () => {
  const post = create(GetDetailReplySchema, { content: 'hello' });
  expect(fields.getStringField2(post)).toBe('hello');
  expect(fields.getIntField0(post)).toBe(0);

  const sparkle = create(GetCallInfoByUserReplySchema);
  expect(fields.getTimestampField3(sparkle).seconds).toBe(0n);
  expect(sparkle.endTime).toBeUndefined();
  // The message holds the id as the string '5', but the getter returns 64-bit integers as bigint.
  expect(fields.getInt64Field2(create(ReadMessageReqSchema, { messageId: '5' }))).toBe(5n);
});

it('refuses a value that the field cannot hold and keeps the old one', () => {
  const message = create(MessageInfoSchema, { setting: 3 });
  // 2147483648 is one above the largest signed 32-bit integer. The smallest one, -2147483648, is
  // accepted at the end of this test.
  expect(() => fields.setIntField1(message, 2147483648)).toThrow('2147483648');
  expect(() => fields.setFieldByTag12(message, create(GetDetailReplySchema))).toThrow();
  expect(() => fields.setFieldByTag20(message, 1)).toThrow('tag 20 not defined in im.v1.MessageInfo');
  expect(message).toEqual(create(MessageInfoSchema, { setting: 3 }));
  fields.setIntField1(message, -2147483648);
  expect(message.setting).toBe(-2147483648);
});
