/*
 * Runs the permission flow against a test app with the real navigator, while the phone's
 * permission requests and its settings are mocks. Tests start a request without awaiting it,
 * answer the dialog on top of the stack, and then check the result and which mocks were called. A
 * stored preference such as `permission_camera_photo` skips the app's own dialog, so that a test
 * can begin at the phone's request.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { openAppSettings } from '@/device/appSettings';
import { permissions } from '@/device/permissions';
import { startTestApp } from '@/test/startTestApp';
import { ensurePermission } from './ensurePermission';

vi.mock('@/device/appSettings', () => ({ openAppSettings: vi.fn() }));
// Both permissions are granted by default. A test that needs another answer overrides a single
// call, and later calls fall back to true.
vi.mock('@/device/permissions', () => ({
  permissions: { camera: vi.fn(async () => true), microphone: vi.fn(async () => true) },
}));

// The bottom layer of the stack never closes, so the dialogs need a page below them.
void navigator.openLayer({ kind: 'page', view: () => null });
// Clears the recorded calls but keeps the default answers. Without it, counts such as
// `toHaveBeenCalledOnce` would include calls from earlier tests.
beforeEach(() => vi.clearAllMocks());

/**
 * Waits first, because the dialog may not be open yet when a test gets here. The second argument
 * of `close` is what the code that opened the dialog receives.
 */
async function answerNextDialog(isAccepted: boolean): Promise<void> {
  await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
  navigator.close(undefined, isAccepted);
}

describe('ensurePermission', () => {
  it('skips the phone’s permission dialog if the user declines in the app’s own dialog', async () => {
    const { services } = await startTestApp();
    const isAllowed = ensurePermission(services, 'cameraPhoto');
    await answerNextDialog(false);
    expect(await isAllowed).toBe(false);
    expect(permissions.camera).not.toHaveBeenCalled();
  });

  it('requests no microphone access for taking photos', async () => {
    const { services } = await startTestApp();
    const isAllowed = ensurePermission(services, 'cameraPhoto');
    await answerNextDialog(true);
    expect(await isAllowed).toBe(true);
    expect(permissions.camera).toHaveBeenCalledOnce();
    expect(permissions.microphone).not.toHaveBeenCalled();
  });

  it('skips the app’s own dialog if the user has already agreed in that dialog', async () => {
    const { services } = await startTestApp();
    const isAllowed = ensurePermission(services, 'cameraPhoto');
    await answerNextDialog(true);
    await isAllowed;
    // Nobody answers a dialog here, so this call would hang if the notice appeared again. The
    // phone is still asked each time, hence the two calls below.
    expect(await ensurePermission(services, 'cameraPhoto')).toBe(true);
    expect(permissions.camera).toHaveBeenCalledTimes(2);
  });

  it('ignores a second tap while the phone’s permission dialog is open', async () => {
    const { services } = await startTestApp({ preferences: { permission_camera_photo: true } });
    let answerPhone = (_isAllowed: boolean) => {};
    // Applies to the first request only. The promise runs its callback at once, so `answerPhone`
    // is already the real resolver when it is called below.
    vi.mocked(permissions.camera).mockReturnValueOnce(new Promise((resolve) => (answerPhone = resolve)));
    const firstTap = ensurePermission(services, 'cameraPhoto');
    // The first call has registered its purpose before its first `await`, so this one finds it
    // pending and returns false.
    const secondTap = ensurePermission(services, 'cameraPhoto');
    await vi.waitFor(() => expect(permissions.camera).toHaveBeenCalled());
    answerPhone(true);
    expect(await firstTap).toBe(true);
    expect(await secondTap).toBe(false);
    // Shows that the purpose is released once the first request has finished.
    expect(await ensurePermission(services, 'cameraPhoto')).toBe(true);
  });

  it('returns false if the session ends while the phone’s permission dialog is open', async () => {
    const { services } = await startTestApp({
      preferences: { token: 'token-7', permission_camera_photo: true },
    });
    const answer = createDeferred<boolean>();
    vi.mocked(permissions.camera).mockReturnValueOnce(answer.promise);
    // Must come before the logout, because the token to compare with is read when the call starts.
    // The phone then grants the permission, and the result is false only because the token has
    // changed.
    const isAllowed = ensurePermission(services, 'cameraPhoto');
    await services.currentUser.logout();
    answer.resolve(true);
    expect(await isAllowed).toBe(false);
  });

  it('offers to open the phone’s settings if the user refuses the permission', async () => {
    const { services } = await startTestApp({ preferences: { permission_camera_video: true } });
    // A video needs the camera first and then the microphone. The camera is granted by default, so
    // the refusal comes from the second request.
    vi.mocked(permissions.microphone).mockResolvedValueOnce(false);
    expect(await ensurePermission(services, 'cameraVideo')).toBe(false);
    const enableMicrophone = '请开启麦克风权限';
    // The result doesn't wait for this dialog, which is why it is still open here and names the
    // microphone.
    expect(navigator.top?.props).toMatchObject({ content: enableMicrophone });
    expect(openAppSettings).not.toHaveBeenCalled();
    await answerNextDialog(true);
    await vi.waitFor(() => expect(openAppSettings).toHaveBeenCalledOnce());
  });
});
