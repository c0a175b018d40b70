import { create } from '@bufbuild/protobuf';
import { type PostPublicInfo, PostPublicInfoSchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { CurrentUserController } from '@/app/session/CurrentUserController';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import type { Position } from '@/device/positioning';
import { type StoredPostDraft, settingsOf } from './PostDrafts';

/**
 * Creates the request that publishes a post. All its files must be uploaded already. `position` is the
 * position of the chosen place or of the author.
 */
export function createPublishRequest(
  post: StoredPostDraft,
  media: readonly GalleryAsset[],
  position: Position | undefined,
) {
  const { text, video, place, mentions, clubId } = post;
  const remotePaths = post.arrived ?? {};
  const images = media.map(({ path, width, height }) => ({ url: remotePaths[path]!, width, height }));
  return {
    content: text.trim(),
    mentions,
    images: video ? [] : images,
    video: video && {
      ...video,
      coverUrl: remotePaths[video.coverUrl],
      videoUrl: remotePaths[video.videoUrl],
    },
    address: place?.address,
    lat: position?.latitude,
    lng: position?.longitude,
    ...settingsOf(post),
    clubId,
  };
}

/** Creates the version of a published post that lists show until they load the server's version. */
export function createPostInfo(
  postId: number,
  request: ReturnType<typeof createPublishRequest>,
  profile: CurrentUserController['profile'],
): PostPublicInfo {
  const { userId, nickname, avatar, vipLevel, isVerified } = profile;
  const { mentions, hiddenInMap, clubId, ...shown } = request;
  return create(PostPublicInfoSchema, {
    ...shown,
    postId,
    sourceId: postId,
    type: shown.video ? PostType.VIDEO : PostType.PICTURE,
    author: { userId, nickname, avatar, vipLevel, isVerified },
    hdImages: shown.images.map(({ url }) => url),
    releaseTime: t('justNow'),
  });
}
