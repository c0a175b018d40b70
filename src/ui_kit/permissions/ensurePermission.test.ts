import { beforeEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { openAppSettings } from '@/device/appSettings';
import { permissions } from '@/device/permissions';
import { startTestApp } from '@/start/startTestApp';
import { ensurePermission } from './ensurePermission';

vi.mock('@/device/appSettings', () => ({ openAppSettings: vi.fn() }));
vi.mock('@/device/permissions', () => ({
  permissions: { camera: vi.fn(async () => true), microphone: vi.fn(async () => true) },
}));

void navigator.openLayer({ kind: 'page', view: () => null });
beforeEach(() => vi.clearAllMocks());

async function answerNextDialog(result: boolean): Promise<void> {
  await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
  navigator.close(undefined, result);
}

it('ensurePermission explains the permission until the user agrees, and only then requests it', async () => {
  const { services } = await startTestApp();
  const refused = ensurePermission(services, 'cameraPhoto');
  await answerNextDialog(false);
  expect(await refused).toBe(false);
  expect(permissions.camera).not.toHaveBeenCalled();

  const agreed = ensurePermission(services, 'cameraPhoto');
  await answerNextDialog(true);
  expect(await agreed).toBe(true);
  expect(await ensurePermission(services, 'cameraPhoto')).toBe(true);
  expect(permissions.camera).toHaveBeenCalledTimes(2);
  expect(permissions.microphone).not.toHaveBeenCalled();
});

it('ensurePermission returns true for only one of two taps while the phone asks for permission', async () => {
  const { services } = await startTestApp({ preferences: { permission_camera_photo: true } });
  let allow = (_isAllowed: boolean) => {};
  vi.mocked(permissions.camera).mockReturnValueOnce(new Promise((resolve) => (allow = resolve)));
  const taps = [ensurePermission(services, 'cameraPhoto'), ensurePermission(services, 'cameraPhoto')];
  await vi.waitFor(() => expect(permissions.camera).toHaveBeenCalled());
  allow(true);
  expect(await Promise.all(taps)).toEqual([true, false]);
  expect(await ensurePermission(services, 'cameraPhoto')).toBe(true);
});

it('ensurePermission offers to open the phone’s settings if the user refuses the permission', async () => {
  const { services } = await startTestApp({ preferences: { permission_camera_video: true } });
  vi.mocked(permissions.microphone).mockResolvedValue(false);
  expect(await ensurePermission(services, 'cameraVideo')).toBe(false);
  expect(openAppSettings).not.toHaveBeenCalled();
  expect(navigator.top?.props).toMatchObject({ content: '请开启麦克风权限' });
  await answerNextDialog(true);
  await vi.waitFor(() => expect(openAppSettings).toHaveBeenCalled());
});
