import { UserConnect } from '@/api/client/user';
import { ConnectChannel } from '@/api/schema/gen/user/v1/user_pb';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/**
 * After a password change, offers to unlink WeChat, QQ and Apple accounts. Linked accounts can log in without
 * the password, so an intruder who has linked their own account would keep access.
 */
export async function offerToUnlink(services: Services): Promise<void> {
  const links = await UserConnect.getConnectInfo();
  const linked: { channel: ConnectChannel; name: string }[] = [];
  if (links?.bindWechat) linked.push({ channel: ConnectChannel.WECHAT, name: t('wechat') });
  if (links?.bindQq) linked.push({ channel: ConnectChannel.QQ, name: 'QQ' });
  if (links?.bindApple) linked.push({ channel: ConnectChannel.APPLE, name: 'Apple' });
  if (linked.length === 0) return;
  const names = linked.map(({ name }) => name).join(t('listComma'));
  const wantsToUnlink = await showConfirmDialog({
    title: t('unlinkAccount'),
    content: t('unlinkAfterPassword', { x: names }),
    cancelText: t('keepLinked'),
    confirmText: t('unlinkAccount'),
  });
  if (!wantsToUnlink) return;
  for (const { channel } of linked)
    await mutationQueueOf(services).mutate('linked', channel, { from: true, to: false });
}
