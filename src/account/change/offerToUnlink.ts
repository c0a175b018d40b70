import { UserConnect } from '@/api/client/user';
import { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/**
 * A new password keeps nobody out who gets in without one. Somebody may have linked an account of his own while he held
 * the phone.
 */
export async function offerToUnlink(services: Services): Promise<void> {
  const links = await UserConnect.getConnectInfo();
  const linked: [ConnectChannel, name: string][] = [];
  if (links?.bindWechat) linked.push([ConnectChannel.WECHAT, t('wechat')]);
  if (links?.bindQq) linked.push([ConnectChannel.QQ, 'QQ']);
  if (links?.bindApple) linked.push([ConnectChannel.APPLE, 'Apple']);
  if (linked.length === 0) return;
  const isUnwanted = await showConfirmDialog({
    title: t('unlinkAccount'),
    content: t('unlinkAfterPassword', { x: linked.map(([, name]) => name).join(t('listComma')) }),
    cancelText: t('keepLinked'),
    confirmText: t('unlinkAccount'),
  });
  if (!isUnwanted) return;
  for (const [channel] of linked) await mutationQueueOf(services).mutate('linked', channel, false, true);
}
