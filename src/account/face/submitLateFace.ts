import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { FaceCheck } from './checkAvatarFace';

/**
 * If the phone has found a face in the avatar only after the avatar was saved, this reports the face to the
 * server. The face detection can take long, for example because its models load slowly.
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
