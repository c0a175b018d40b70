import { openScreen } from '@/app/navigation/openScreen';

/** Lets the user give somebody a name of his own. */
export const editAlias = (userId: number) => openScreen(() => import('./AliasPage'), { userId });
