import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { FaceCheck } from './checkAvatarFace';

/**
 * Tells the server that the avatar shows a face, if the phone has found the face only after the avatar was
 * saved. The face detection can take long, for example because its models load slowly.
 */
export async function submitLateFace(services: Services, faceCheck: FaceCheck | undefined): Promise<void> {
  const mutationQueue = mutationQueueOf(services);
  const { userId } = services.currentUser;
  if (!(await faceCheck?.wasFoundLate())) return;
  const pending = mutationQueue.pendingValue('profile', userId);
  await mutationQueue.mutate('profile', userId, {
    from: { isFace: false },
    to: { ...pending, isFace: true },
  });
}
