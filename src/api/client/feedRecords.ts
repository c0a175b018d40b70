import { create, type DescMessage, type MessageInitShape, type MessageShape } from '@bufbuild/protobuf';
import * as schema from '@/api/schema/gen/feed/v1/feed_pb';

/** Records made on the phone, to show a new post or comment before the server lists it. */
export const makePostPublicInfo = maker(schema.PostPublicInfoSchema, { status: schema.PostStatus.NORMAL });
export const makeCommentInfo = maker(schema.CommentInfoSchema);
export const makeCommentSubInfo = maker(schema.CommentSubInfoSchema, { approved: true });

function maker<Desc extends DescMessage>(desc: Desc, fixed?: MessageInitShape<Desc>) {
  return (values: MessageInitShape<Desc>): MessageShape<Desc> => create(desc, { ...values, ...fixed });
}
