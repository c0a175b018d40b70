/*
 * Checks which toast the user sees when the verification can't start. Each case logs in to a test
 * app with its own answer for the avatar check, starts the verification without opening the page,
 * and reads the toast. The status is therefore loaded by the start itself.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { FaceVerifyController } from './FaceVerifyController';

// An unverified status makes the controller preload the models, which would otherwise start a
// worker.
vi.mock('./findFace', () => ({ fetchFaceModels: () => {} }));

/** Opens the page. `getIsFace` is the server's answer to whether the avatar shows a face. */
async function openVerification(getIsFace: () => { isFace: boolean }) {
  const app = await startTestLogin({
    preferences: { token: 'token-1' },
    user: {
      getVerifyStatus: () => ({ status: FaceAuthStatus.FaceAuthStatus_UnVerified }),
      getIsFace,
    },
  });
  const verification = new FaceVerifyController(app.services, new AbortController().signal);
  return { app, verification };
}

describe('starting the face verification', () => {
  it('shows the server’s error message if the server fails to check the avatar', async () => {
    const { app, verification } = await openVerification(() => {
      throw new ConnectError('服务器开小差了', Code.Internal);
    });
    await verification.startVerification();
    expect(app.toast).toBe('服务器开小差了');
  });

  it('rechecks an avatar that the server has rejected before', async () => {
    let isFace = false;
    const { app, verification } = await openVerification(() => ({ isFace }));
    await verification.startVerification();
    expect(app.toast).toBe(t('avatarFaceUnclear'));
    isFace = true;
    await verification.startVerification();
    // Consent was never given, so this toast comes from the check after the avatar check. It
    // proves that the server was asked again and that the first `false` wasn't kept.
    expect(app.toast).toBe(t('agreeToTermsFirst'));
  });
});
