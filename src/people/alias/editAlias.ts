/*
 * Opens the alias page, whose code is loaded on demand.
 */
import { openScreen } from '@/app/navigation/openScreen';

export const editAlias = (userId: number) => openScreen(() => import('./AliasPage'), { userId });
