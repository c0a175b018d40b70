import { EmptyPlaceholderWithAction, FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import { GridSkeleton } from '../placeholders/GridSkeleton';
import { ListSkeleton } from '../placeholders/ListSkeleton';
import { WaterfallSkeleton } from '../placeholders/WaterfallSkeleton';
import styles from './gallery.module.css';
import { Section } from './Section';

export function Lists() {
  return (
    <>
      <Section title="Empty list">
        <EmptyPlaceholderWithAction onAction={() => {}} />
      </Section>
      <Section title="Failed list">
        <FailedPlaceholder waitsForTap onRetry={() => {}} />
      </Section>
      <Section title="Skeleton of a feed">
        <ListSkeleton kind="post" count={2} />
        <ListSkeleton kind="ownPost" count={2} />
      </Section>
      <Section title="Skeletons of users, places, comments">
        <ListSkeleton kind="user" count={2} />
        <ListSkeleton kind="place" count={2} />
        <ListSkeleton kind="comment" count={2} />
      </Section>
      <Section title="Skeletons of grids">
        <GridSkeleton className={styles.inset} count={6} radius={10} />
        <WaterfallSkeleton />
      </Section>
    </>
  );
}
