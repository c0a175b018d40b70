import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { FaceCheck } from './findFace';

/**
 * Call this after an avatar was saved. If the face detection finishes only now, for example because its
 * models loaded slowly, the server learns belatedly that the avatar shows a face.
 */
export async function submitLateFace(services: Services, faceCheck: FaceCheck | undefined): Promise<void> {
  const mutationQueue = mutationQueueOf(services);
  const { userId } = services.currentUser;
  if (!(await faceCheck?.wasFoundLate())) return;
  const pending = mutationQueue.pendingValue('profile', userId);
  await mutationQueue.mutate('profile', userId, { ...pending, isFace: true }, { isFace: false });
}
