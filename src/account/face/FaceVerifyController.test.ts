import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { startTestAccount } from '../testAccount';
import { FaceVerifyController } from './FaceVerifyController';

vi.mock('./findFace', () => ({ fetchFaceModels: () => {} }));

it('face verification rejects the avatar only if the server has answered that it shows no face', async () => {
  let isDown = true;
  let isFace = false;
  const phone = await startTestAccount({
    preferences: { token: 'token-1' },
    user: {
      getVerifyStatus: () => ({ status: FaceAuthStatus.FaceAuthStatus_UnVerified }),
      getIsFace: () => {
        if (isDown) throw new ConnectError('服务器开小差了', Code.Internal);
        return { isFace };
      },
    },
  });
  const verification = new FaceVerifyController(phone.services, new AbortController().signal);
  const start = async () => {
    await verification.startVerification();
    return phone.toast;
  };
  const failure = await start();
  isDown = false;
  const refusal = await start();
  isFace = true;
  expect([failure, refusal, await start()]).toEqual([
    '服务器开小差了',
    '头像无法识别，请上传更清晰的正脸照片',
    '请先同意条款',
  ]);
});
