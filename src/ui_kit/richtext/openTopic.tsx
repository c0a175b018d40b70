import type { ComponentType } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '../dialogs/showRoundedBottomSheet';
import { showToast } from '../feedback/overlay';

type TopicPage = () => Promise<{ default: ComponentType<{ tag: string }> }>;

let topicPage: TopicPage | undefined;

/** Who knows the people behind a tag registers the view that lists them. */
export function registerTopicPage(page: TopicPage) {
  topicPage = page;
}

/** Shows the people who carry a tag. */
export async function openTopic(tag: string): Promise<void> {
  if (!topicPage) return showToast(t('featureUnavailable'));
  await navigator.loadThenOpen(topicPage, ({ default: People }) =>
    showRoundedBottomSheet(<People tag={tag} />),
  );
}
