/*
 * Shows what a list displays when it has no items: the empty and failed placeholders, then
 * skeletons for rows and grids. Nothing is loaded, so these states stay on the screen for as long
 * as the gallery is open. The callbacks do nothing, and the small fixed counts keep the sections
 * short.
 */
import { EmptyPlaceholderWithAction, FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import { GridSkeleton } from '../placeholders/GridSkeleton';
import { PostListSkeleton } from '../placeholders/PostListSkeleton';
import { WaterfallSkeleton } from '../placeholders/WaterfallSkeleton';
import styles from './gallery.module.css';
import { Section } from './Section';

/**
 * Related skeletons share a section, such as "post" and "ownPost", so that their differences can
 * be compared directly.
 */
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
        <PostListSkeleton kind="post" count={2} />
        <PostListSkeleton kind="ownPost" count={2} />
      </Section>
      <Section title="Skeletons of users, places, comments">
        <PostListSkeleton kind="user" count={2} />
        <PostListSkeleton kind="place" count={2} />
        <PostListSkeleton kind="comment" count={2} />
      </Section>
      <Section title="Skeletons of grids">
        <GridSkeleton className={styles.inset} count={6} radius={10} />
        <WaterfallSkeleton />
      </Section>
    </>
  );
}
