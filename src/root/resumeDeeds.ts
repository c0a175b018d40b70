import { deedsOf } from '@/app/choices/Deeds';
import type { Services } from '@/app/services';
import { applying } from '@/city/places/form/applying';
import { forwarding } from '@/feed/share/forwarding';
import { publishing } from '@/post/publish/PostPublisher';
import { commenting } from '@/post/writing/commenting';

/** Everything that must happen once, and that the app may have been ended in. */
export const resumeDeeds = (services: Services) =>
  deedsOf(services).resume([publishing, commenting, forwarding, applying]);
