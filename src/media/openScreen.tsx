import type { ComponentType } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

/** Opens a screen that has no route, because it serves others: album, camera, crop. Answers with its result. */
export async function openScreen<Options, Result>(
  load: () => Promise<{ default: ComponentType<{ options: Options }> }>,
  options: Options,
): Promise<Result | undefined> {
  try {
    const { default: Screen } = await load();
    const view = () => <Screen options={options} />;
    return (await navigator.openLayer({ kind: 'page', view })) as Result | undefined;
  } catch (error) {
    showToast(t('errorOccurred'));
    throw error;
  }
}
