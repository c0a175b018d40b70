/*
 * Connects the search field to a `MessageSearch` and shows its two results in separate sections.
 * Chats and people appear independently, so a slow or failed request for people doesn't hold back
 * the chats. The failure placeholder concerns people only, and offers to run both searches again.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { Page } from '@/ui_kit/layout/Page';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { conversationKey } from '../conversations/ConversationList';
import { FoundChat } from './FoundChat';
import { FoundChatsPage, FoundPeoplePage } from './FoundPages';
import { FoundPerson } from './FoundPerson';
import { MessageSearch } from './MessageSearch';
import styles from './MessageSearchPage.module.css';

/** Each section shows this many results. "More" opens a page with all of them. */
const MAX_RESULTS = 3;

export default observer(function MessageSearchPage() {
  const search = usePageController((services) => new MessageSearch(services));
  const close = useClose();
  const { hasNoResults } = search;
  // A result carries the query it belongs to. Rows highlight `chats.query` and not the text of the
  // field: while 山野 is being searched, the earlier hits for 山 still highlight 山.
  const chats = search.chats.found;
  // Its `results` are a paged list. This page shows up to three of the loaded people, and "More"
  // receives the same list, so it starts with what is already loaded.
  const people = search.people.found;
  return (
    <Page
      testId="message_search"
      start={
        <span className={styles.field}>
          <SearchField
            value={search.text}
            onChange={search.setText}
            onSubmit={() => void search.searchNow()}
            hint={t('searchChatsAndUsers')}
            maxLength={30}
            autoFocus
          />
        </span>
      }
      end={
        <Pressable className={styles.cancel} onClick={() => close()}>
          {t('cancel')}
        </Pressable>
      }
    >
      {hasNoResults && <EmptyPlaceholder text={t('noSearchResultsOnPhone')} />}
      {chats && chats.results.length > 0 && (
        <Section title="chatHistory" more={() => <FoundChatsPage search={search} />}>
          {chats.results.slice(0, MAX_RESULTS).map((hit) => (
            <FoundChat key={conversationKey(hit.channel)} hit={hit} keyword={chats.query} />
          ))}
        </Section>
      )}
      {search.hasFailed && <FailedPlaceholder onRetry={search.searchNow} />}
      {people && !people.results.empty && (
        <Section title="users" more={() => <FoundPeoplePage list={people.results} />}>
          {people.results.items.slice(0, MAX_RESULTS).map(({ userId }) => (
            <FoundPerson key={userId} userId={userId} />
          ))}
        </Section>
      )}
    </Page>
  );
});

interface SectionProps {
  /**
   * A key, not a finished text: `Section` translates it when it renders.
   */
  title: TextKey;
  /** The page with all results. */
  more: () => ReactNode;
  children: ReactNode;
}

/**
 * The "More" button is there however few results the section has. `more` runs when the opened
 * layer renders its view, not when the section does.
 */
const Section = ({ title, more, children }: SectionProps) => (
  <section className={styles.section}>
    <h2 className={styles.title}>
      {t(title)}
      <Pressable
        className={styles.more}
        onClick={() => void navigator.openLayer({ kind: 'page', view: () => more() })}
      >
        {t('viewMoreResults')}
        <Icon name="assets/svgs/arrow_right.svg" width={9} />
      </Pressable>
    </h2>
    {children}
  </section>
);
