import { useLeaveHandler } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** Sign-up pages have no previous page, so their back button offers to log out. */
export function useLogoutOnBack(): void {
  const { currentUser } = useServices();
  useLeaveHandler(async () => {
    const isSure = await showConfirmDialog({ title: t('logOut'), content: t('logOutWarning') });
    if (isSure) await currentUser.logout();
  });
}
