import { System } from '@/api/client/system';
import type { CheckAppVersionReply } from '@/api/schema/gen/system/v1/system_pb';
import { website } from '@/app/addresses';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { openAppUpdateDialog } from './AppUpdateDialog';

type UpdateServices = Pick<Services, 'store' | 'deviceInfo'>;

/** Offers a newer version, unless the user has declined just that one. */
export async function checkAppVersionAtStart({ store, deviceInfo }: UpdateServices): Promise<void> {
  const reply = await System.checkAppVersion(deviceInfo.appVersion);
  if (reply && shouldOfferUpdate(reply, store.getString('latest_version'))) showAppUpdateDialog(reply, store);
}

/** Whoever asks himself gets an answer to that, also about a version that he once declined. */
export async function checkAppVersionNow({ store, deviceInfo }: UpdateServices): Promise<void> {
  const reply = await System.checkAppVersion(deviceInfo.appVersion);
  if (!reply) return;
  if (shouldOfferUpdate(reply, '')) showAppUpdateDialog(reply, store);
  else void showTipDialog(t('upToDate'), { title: t('tip') });
}

/** Without an update that is forced the app may no longer work: it is offered whatever was declined before. */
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
