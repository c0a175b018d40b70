import { System } from '@/api/client/system';
import type { CheckAppVersionReply } from '@/api/schema/gen/system/v1/system_pb';
import { website } from '@/app/addresses';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { openAppUpdateDialog } from './AppUpdateDialog';

type UpdateServices = Pick<Services, 'store' | 'deviceInfo'>;

/** Offers the latest version, unless the user has already declined it. */
export async function checkAppVersionAtStart({ store, deviceInfo }: UpdateServices): Promise<void> {
  const reply = await System.checkAppVersion(deviceInfo.appVersion);
  if (reply && shouldOfferUpdate(reply, store.getString('latest_version'))) showAppUpdateDialog(reply, store);
}

/**
 * Runs when the user checks for updates in the settings. Offers even a version that the user has declined
 * before, and shows a message if the app is up to date.
 */
export async function checkAppVersionNow({ store, deviceInfo }: UpdateServices): Promise<void> {
  const reply = await System.checkAppVersion(deviceInfo.appVersion);
  if (!reply) return;
  if (shouldOfferUpdate(reply, '')) showAppUpdateDialog(reply, store);
  else void showTipDialog(t('upToDate'), { title: t('tip') });
}

/**
 * A forced update is offered even if the user has declined it, because the current version may no longer
 * work.
 */
export function shouldOfferUpdate(
  { isOutdated, isForce, latest }: CheckAppVersionReply,
  declined: string,
): boolean {
  const version = latest?.version ?? '';
  return version !== '' && (isForce || (isOutdated && version !== declined));
}

function showAppUpdateDialog({ isForce, latest }: CheckAppVersionReply, store: Services['store']): void {
  const version = latest?.version ?? '';
  void openAppUpdateDialog({
    version,
    isForce,
    changelog: latest?.changelog || t('bugsFixed'),
    url: latest?.url || website.home,
    declineVersion: () => store.setString('latest_version', version),
  });
}
