import { System } from '@/api/client/system';
import type { CheckAppVersionReply } from '@/api/schema/gen/system/v1/system_pb';
import { website } from '@/app/addresses';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { openAppUpdateDialog } from './AppUpdateDialog';

type UpdateServices = Pick<Services, 'store' | 'deviceInfo'>;

/** Offers a newer version, unless the user has declined just that one. */
export async function checkAppVersionAtStart({ store, deviceInfo }: UpdateServices): Promise<void> {
  const reply = await System.checkAppVersion(deviceInfo.appVersion);
  if (reply && shouldOfferUpdate(reply, store.getString('latest_version'))) showAppUpdateDialog(reply, store);
}

export function shouldOfferUpdate(reply: CheckAppVersionReply, declined: string): boolean {
  return (reply.isOutdated || reply.isForce) && (reply.latest?.version ?? '') !== declined;
}

function showAppUpdateDialog({ isForce, latest }: CheckAppVersionReply, store: Services['store']): void {
  const version = latest?.version ?? '';
  openAppUpdateDialog({
    version,
    isForce,
    changelog: latest?.changelog || t('bugsFixed'),
    url: latest?.url || website.home,
    declineVersion: () => store.setString('latest_version', version),
  });
}
