import { ImriskText } from '@/api/client/imrisk';
import { ImageCheckResult } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import type { Services } from '@/app/services';
import type { MessageRecord } from '@/im/client/store/records';

/** After this many accepted pictures, the user's pictures are no longer checked. */
const ACCEPTED_PICTURES_UNTIL_TRUSTED = 5;

/**
 * Asks the server to check a picture. The message is sent without waiting for the result. After enough
 * accepted pictures, the user's pictures are no longer checked.
 */
export async function checkImage(
  services: Pick<Services, 'store' | 'currentUser' | 'reportError'>,
  message: MessageRecord,
  imageUrl: string,
): Promise<void> {
  const { store, currentUser, reportError } = services;
  const key = currentUser.userKey('_audit_image_times');
  if (store.getInt(key) >= ACCEPTED_PICTURES_UNTIL_TRUSTED) return;
  const { channelId, channelType } = message;
  const detectId = `${currentUser.userId}${Math.floor(Date.now() / 1000)}`;
  try {
    const reply = await ImriskText.checkChatImage({ channelId, channelType, detectId, imageUrl });
    const isAccepted = reply && ![reply.imageResult, reply.textResult].includes(ImageCheckResult.REJECT);
    if (isAccepted) await store.setInt(key, store.getInt(key) + 1);
  } catch (error) {
    reportError(error);
  }
}
