/*
 * Answers the image check without looking at the request: the image result and the text result are
 * both PASS.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { ImageCheckResult, type Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';

/** The simulated check accepts every picture. */
export function imageCheckService(): ServiceImpl<typeof Text> {
  return {
    checkChatImage: () => ({ imageResult: ImageCheckResult.PASS, textResult: ImageCheckResult.PASS }),
  };
}
