import { UserConnect } from '@/api/client/user';
import { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/**
 * Offers to unlink WeChat, QQ and Apple accounts after a change of password: they can log in without one, and
 * somebody else may have linked theirs while they had the phone.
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
