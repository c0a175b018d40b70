import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { applying } from '@/city/places/form/applying';
import { forwarding } from '@/feed/share/forwarding';
import { discarding, publishing } from '@/post/publish/PostPublisher';
import { commenting } from '@/post/writing/commenting';
import { albumUpload } from '@/profile/album/PrivateAlbum';

/** Everything that must happen once, and that the app may have been ended in. */
export const resumeSubmissions = (services: Services) =>
  submissionsOf(services).resume([publishing, discarding, commenting, forwarding, applying, albumUpload]);
