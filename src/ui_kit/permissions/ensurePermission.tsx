import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import { permissions } from '@/device/permissions';
import { showConfirmDialog } from '../dialogs/showConfirmDialog';
import { notices, type PermissionNoticeKind } from './notices';
import { PermissionNoticeDialog } from './PermissionNoticeDialog';

type Permission = 'album' | 'camera' | 'microphone';
/** What the app needs permissions for. For each purpose, there is a notice with the same name. */
type Purpose = 'album' | 'cameraPhoto' | 'cameraVideo' | 'audio';

const requiredPermissions: Record<Purpose, Permission[]> = {
  album: ['album'],
  cameraPhoto: ['camera'],
  cameraVideo: ['camera', 'microphone'],
  audio: ['microphone'],
};

/** Shown if the user refuses the permission. */
const refusedTexts: Record<Permission, TextKey> = {
  album: 'enableAlbumInSettings',
  camera: 'enableCameraInSettings',
  microphone: 'enableMicrophone',
};

type RequiredServices = Pick<Services, 'store'>;

/** The purposes for which the user is being asked at the moment. */
const pendingPurposes = new Set<Purpose>();

/**
 * Explains why the app needs a permission and requests it from the phone. Returns whether the app has the
 * permission.
 *
 * While a request is pending, repeated calls return false. Otherwise, a double tap could open the camera
 * twice.
 */
export async function ensurePermission(
  services: Pick<Services, 'store' | 'currentUser'>,
  purpose: Purpose,
): Promise<boolean> {
  if (pendingPurposes.has(purpose)) return false;
  pendingPurposes.add(purpose);
  const { currentUser } = services;
  const { token } = currentUser;
  try {
    const isAllowed = (await explainPermission(services, purpose)) && (await requestPermission(purpose));
    // If the session has ended in the meantime, the caller must not open the camera on top of the login page.
    return isAllowed && currentUser.token === token;
  } finally {
    pendingPurposes.delete(purpose);
  }
}

/**
 * The second step of `ensurePermission`: requests the permissions from the phone. If the user
 * refuses one, offers to open the phone's settings. Returns whether the app has all of them.
 */
export async function requestPermission(purpose: Purpose): Promise<boolean> {
  for (const permission of requiredPermissions[purpose]) {
    const isAllowed = await permissions[permission]();
    if (!isAllowed) {
      void offerSettings(t(refusedTexts[permission]));
      return false;
    }
  }
  return true;
}

/**
 * The first step of `ensurePermission`: explains why the app needs a permission, unless
 * the user agreed earlier. Returns whether the user agrees. Call only this step for the
 * location, because the phone asks by itself when the app requests the position.
 */
export async function explainPermission(
  { store }: RequiredServices,
  notice: PermissionNoticeKind,
): Promise<boolean> {
  const { consent } = notices[notice];
  if (store.getBool(consent)) return true;
  const isAgreed = await navigator.openLayer({
    kind: 'dialog',
    view: () => <PermissionNoticeDialog kind={notice} />,
    barrierDismissible: false,
    closesOnBack: false,
  });
  // If the phone's storage is full, the consent can't be stored, and the app asks for it again next time.
  if (isAgreed) void store.setBool(consent, true);
  return isAgreed === true;
}

/**
 * Explains why the app needs the location permission and asks for it. If the user has denied it before, opens
 * the phone's settings. Returns whether the app has the permission.
 */
export async function ensureLocationPermission(
  services: Pick<Services, 'store' | 'location'>,
  notice: 'nearbyUsers' | 'nearbySpots',
): Promise<boolean> {
  const { location } = services;
  if (!(await explainPermission(services, notice))) return false;
  if (await location.checkPermission()) return true;
  await openAppSettings();
  return location.checkPermission({ mayAsk: false });
}

async function offerSettings(reason: string): Promise<void> {
  const isAccepted = await showConfirmDialog({
    title: t('permissionNeeded'),
    content: reason,
    confirmText: t('enable'),
  });
  if (isAccepted) openAppSettings();
}
