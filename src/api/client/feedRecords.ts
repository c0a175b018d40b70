import { create, type DescMessage, type MessageInitShape, type MessageShape } from '@bufbuild/protobuf';
import * as schema from '@/api/schema/gen/feed/v1/feed_pb';

/** These functions create records on the phone, to show a new post or comment before the server lists it. */
export const makePostPublicInfo = factoryOf(schema.PostPublicInfoSchema, {
  status: schema.PostStatus.NORMAL,
});
export const makeCommentInfo = factoryOf(schema.CommentInfoSchema);
export const makeCommentSubInfo = factoryOf(schema.CommentSubInfoSchema, { approved: true });

function factoryOf<Desc extends DescMessage>(desc: Desc, fixed?: MessageInitShape<Desc>) {
  return (values: MessageInitShape<Desc>): MessageShape<Desc> => create(desc, { ...values, ...fixed });
}
