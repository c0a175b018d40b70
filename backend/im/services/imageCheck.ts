import type { ServiceImpl } from '@connectrpc/connect';
import { ImageCheckResult, type Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';

/** The stand-in looks at no picture: chat images pass, as they would for nearly everybody. */
export function imageCheckService(): ServiceImpl<typeof Text> {
  return {
    checkChatImage: () => ({ imageResult: ImageCheckResult.PASS, textResult: ImageCheckResult.PASS }),
  };
}
