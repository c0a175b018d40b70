import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { placeSubmission } from '@/city/places/form/placeSubmission';
import { forwardSubmission } from '@/feed/share/forwardSubmission';
import { discardedPostSubmission } from '@/post/publish/discardPost';
import { postSubmission } from '@/post/publish/postSubmission';
import { commentSubmission } from '@/post/writing/commentSubmission';
import { albumPhotoSubmission } from '@/profile/album/OwnAlbum';

/** Completes submissions that were interrupted because the app was closed. */
export const resumeSubmissions = (services: Services) =>
  submissionsOf(services).resume([
    postSubmission,
    discardedPostSubmission,
    commentSubmission,
    forwardSubmission,
    placeSubmission,
    albumPhotoSubmission,
  ]);
