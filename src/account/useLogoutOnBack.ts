import { useLeaveHandler } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** Behind the first steps of an account lies no page: whoever goes back leaves the account. */
export function useLogoutOnBack(): void {
  const { currentUser } = useServices();
  useLeaveHandler(async () => {
    const isSure = await showConfirmDialog({ title: t('logOut'), content: t('logOutWarning') });
    if (isSure) await currentUser.logout();
  });
}
