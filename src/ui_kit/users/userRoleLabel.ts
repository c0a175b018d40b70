import { UserRole } from '@/api/schema/gen/user/v1/user_pb';
import { type TextKey, t } from '@/app/texts/texts';

const labels: Partial<Record<UserRole, TextKey>> = {
  [UserRole.Tp]: 'text01093',
  [UserRole.Btm]: 'text01094',
  [UserRole.Vers]: 'text01095',
  [UserRole.VersTp]: 'text01096',
  [UserRole.VersBtm]: 'text01097',
  [UserRole.OthersRole]: 'text00436',
};

/** Empty for somebody who keeps it to himself. */
export function userRoleLabel(role: UserRole): string {
  const label = labels[role];
  return label ? t(label) : role === UserRole.Side ? 'Side' : '';
}
