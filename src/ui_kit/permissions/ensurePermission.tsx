import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import { permissions } from '@/device/permissions';
import { showConfirmDialog } from '../dialogs/showConfirmDialog';
import { notices, type PermissionNoticeKind } from './notices';
import { PermissionNoticeDialog } from './PermissionNoticeDialog';

/** The permissions that each purpose needs, with the text that is shown if the user refuses them. */
const requests = {
  album: [['album', 'enableAlbumInSettings']],
  cameraPhoto: [['camera', 'enableCameraInSettings']],
  cameraVideo: [
    ['camera', 'enableCameraInSettings'],
    ['microphone', 'enableMicrophone'],
  ],
  audio: [['microphone', 'enableMicrophone']],
} as const satisfies Partial<
  Record<PermissionNoticeKind, (readonly [permission: keyof typeof permissions, refusedText: TextKey])[]>
>;

type Needed = Pick<Services, 'store'>;

const pending = new Set<PermissionNoticeKind>();

/**
 * Explains why the app needs a permission, requests it from the phone, and returns whether the app has it
 * now. Returns false while the same request is still pending, so that a repeated tap doesn't open the camera
 * twice, for example.
 */
export async function ensurePermission(services: Needed, kind: keyof typeof requests): Promise<boolean> {
  if (pending.has(kind)) return false;
  pending.add(kind);
  try {
    return (await explainPermission(services, kind)) && (await requestPermission(kind));
  } finally {
    pending.delete(kind);
  }
}

/** Requests permissions from the phone. If the user refuses one, offers to open the phone's settings. */
export async function requestPermission(kind: keyof typeof requests): Promise<boolean> {
  for (const [permission, refusedText] of requests[kind]) {
    if (await permissions[permission]()) continue;
    void offerSettings(t(refusedText));
    return false;
  }
  return true;
}

/** Explains why the app needs a permission, unless the user agreed earlier. Returns whether they agree. */
export async function explainPermission({ store }: Needed, kind: PermissionNoticeKind): Promise<boolean> {
  const { consent } = notices[kind];
  if (store.getBool(consent)) return true;
  const isAgreed = await navigator.openLayer({
    kind: 'dialog',
    view: () => <PermissionNoticeDialog kind={kind} />,
    barrierDismissible: false,
    closesOnBack: false,
  });
  // If the phone is too full to store the consent, the app explains the permission again next time.
  if (isAgreed) void store.setBool(consent, true);
  return isAgreed === true;
}

async function offerSettings(reason: string): Promise<void> {
  const isAccepted = await showConfirmDialog({
    title: t('permissionNeeded'),
    content: reason,
    confirmText: t('enable'),
  });
  if (isAccepted) openAppSettings();
}
