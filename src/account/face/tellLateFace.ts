import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { FaceCheck } from './findFace';

/** For an avatar that has just been saved: on a slow line its face may be found only now. */
export async function tellLateFace(services: Services, face: FaceCheck | undefined): Promise<void> {
  const mutationQueue = mutationQueueOf(services);
  const { userId } = services.currentUser;
  if (!(await face?.late())) return;
  const pending = mutationQueue.pendingValue('profile', userId);
  await mutationQueue.mutate('profile', userId, { ...pending, isFace: true }, { isFace: false });
}
