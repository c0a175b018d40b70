import { create, type DescMessage, type MessageInitShape, type MessageShape } from '@bufbuild/protobuf';
import * as schema from '@/api/schema/gen/feed/v1/feed_pb';

/** Records made on the phone, to show a new post or comment before the server lists it. */
export const makePostPublicInfo = maker(schema.PostPublicInfoSchema, { status: schema.PostStatus.NORMAL });
export const makeLocalFeedInfo = maker(schema.LocalFeedInfoSchema);
export const makePostAuthor = maker(schema.PostAuthorSchema);
export const makePostImage = maker(schema.PostImageSchema);
export const makePostVideo = maker(schema.PostVideoSchema);
export const makeCommentInfo = maker(schema.CommentInfoSchema);
export const makeCommentSubInfo = maker(schema.CommentSubInfoSchema, { approved: true });

/** The draft of a post; a new one starts as `{ freeDownload: true }` and is public. */
export const makePublishPostReq = maker(schema.PublishPostReqSchema);

function maker<Desc extends DescMessage>(desc: Desc, fixed?: MessageInitShape<Desc>) {
  return (values: MessageInitShape<Desc>): MessageShape<Desc> => create(desc, { ...values, ...fixed });
}
