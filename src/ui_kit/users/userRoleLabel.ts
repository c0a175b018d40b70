import { UserRole } from '@/api/schema/gen/user/v1/user_pb';
import { type TextKey, t } from '@/app/texts/texts';

const labels: Partial<Record<UserRole, TextKey>> = {
  [UserRole.Tp]: 'roleTop',
  [UserRole.Btm]: 'roleBottom',
  [UserRole.Vers]: 'roleVers',
  [UserRole.VersTp]: 'roleVersTop',
  [UserRole.VersBtm]: 'roleVersBottom',
  [UserRole.OthersRole]: 'others',
};

/** Returns an empty string if the user hasn't entered a role. */
export function userRoleLabel(role: UserRole): string {
  // The role "Side" has the same name in all languages.
  if (role === UserRole.Side) return 'Side';
  const label = labels[role];
  return label ? t(label) : '';
}
