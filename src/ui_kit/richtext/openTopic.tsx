import type { ComponentType } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '../dialogs/showRoundedBottomSheet';
import { showToast } from '../feedback/overlay';

type TopicPage = () => Promise<{ default: ComponentType<{ tag: string }> }>;

let topicPage: TopicPage | undefined;

/** Sets the page that `openTopic` shows. Importing the page here would create a circular import. */
export function registerTopicPage(page: TopicPage) {
  topicPage = page;
}

/** Shows the people who use a topic in their profile or posts. */
export async function openTopic(tag: string): Promise<void> {
  if (!topicPage) return showToast(t('featureUnavailable'));
  await navigator.loadThenOpen(topicPage, ({ default: People }) =>
    showRoundedBottomSheet(<People tag={tag} />),
  );
}
