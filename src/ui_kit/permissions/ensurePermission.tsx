import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import { permissions } from '@/device/permissions';
import { showConfirmDialog } from '../dialogs/showConfirmDialog';
import { notices, type PermissionNoticeKind } from './notices';
import { PermissionNoticeDialog } from './PermissionNoticeDialog';

/** What the phone is asked for, one after the other, and what a refusal is answered with. */
const requests = {
  album: [['album', 'enableAlbumInSettings']],
  cameraPhoto: [['camera', 'enableCameraInSettings']],
  cameraVideo: [
    ['camera', 'enableCameraInSettings'],
    ['microphone', 'enableMicrophone'],
  ],
  audio: [['microphone', 'enableMicrophone']],
} as const satisfies Partial<
  Record<PermissionNoticeKind, (readonly [request: keyof typeof permissions, refused: TextKey])[]>
>;

type Needed = Pick<Services, 'store'>;

const asked = new Set<PermissionNoticeKind>();

/**
 * Whether the app may use something of the phone. The first time the app explains itself; then the phone asks. That takes
 * a while: what the user wants to open must not open twice when he taps again.
 */
export async function ensurePermission(services: Needed, kind: keyof typeof requests): Promise<boolean> {
  if (asked.has(kind)) return false;
  asked.add(kind);
  try {
    return (await explainPermission(services, kind)) && (await requestPermission(kind));
  } finally {
    asked.delete(kind);
  }
}

/** The phone asks; a refusal leads to its settings. */
export async function requestPermission(kind: keyof typeof requests): Promise<boolean> {
  for (const [request, refused] of requests[kind]) {
    if (await permissions[request]()) continue;
    void offerSettings(t(refused));
    return false;
  }
  return true;
}

/** Whether the user has agreed to be asked, now or earlier. */
export async function explainPermission({ store }: Needed, kind: PermissionNoticeKind): Promise<boolean> {
  const { consent } = notices[kind];
  if (store.getBool(consent)) return true;
  const agreed = await navigator.openLayer({
    kind: 'dialog',
    view: () => <PermissionNoticeDialog kind={kind} />,
    barrierDismissible: false,
    closesOnBack: false,
  });
  // A phone that is too full to remember it asks again next time.
  if (agreed) void store.setBool(consent, true);
  return agreed === true;
}

async function offerSettings(reason: string): Promise<void> {
  const goes = await showConfirmDialog({
    title: t('permissionNeeded'),
    content: reason,
    confirmText: t('enable'),
  });
  if (goes) openAppSettings();
}
