import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { FaceVerifyPopup } from './FaceVerifyPopup';

/** Invites somebody whose face wasn't verified to do that now: what he wanted needs it. */
export async function showFaceVerifyPopup(message: string): Promise<void> {
  const isWilling = await navigator.openLayer({ kind: 'dialog', view: FaceVerifyPopup, props: { message } });
  if (isWilling) await openNamedRoute('/me_verify_face');
}
