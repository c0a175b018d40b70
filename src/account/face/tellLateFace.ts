import { choicesOf } from '@/app/choices/Choices';
import type { Services } from '@/app/services';
import type { FaceCheck } from './findFace';

/** For an avatar that has just been saved: on a slow line its face may be found only now. */
export async function tellLateFace(services: Services, face: FaceCheck | undefined): Promise<void> {
  const choices = choicesOf(services);
  const { userId } = services.currentUser;
  if (!(await face?.late())) return;
  const unheard = choices.unheard('profile', userId);
  await choices.choose('profile', userId, { ...unheard, isFace: true }, { isFace: false });
}
