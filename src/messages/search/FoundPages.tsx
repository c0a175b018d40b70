/*
 * Shows the complete results behind the "More" buttons of the search page. The chats are already
 * in memory and are all rendered at once, while people come from a paged list and go through a
 * virtual list.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { conversationKey } from '../conversations/ConversationList';
import { FoundChat } from './FoundChat';
import { FoundPerson } from './FoundPerson';
import type { MessageSearch } from './MessageSearch';

/** All groups whose names contain the keyword, and all chats with messages that contain it. */
export const FoundChatsPage = observer(function FoundChatsPage({ search }: { search: MessageSearch }) {
  // Read from the live search and not passed in as a list, so the open page follows when a deleted
  // message changes the results.
  const { found } = search.chats;
  return (
    <Page title={t('chatHistory')} testId="found_chats">
      {found?.results.map((hit) => (
        <FoundChat key={conversationKey(hit.channel)} hit={hit} keyword={found.query} />
      ))}
    </Page>
  );
});

/** All people whose names contain the keyword, page by page. */
export const FoundPeoplePage = observer(function FoundPeoplePage({ list }: { list: PagedList<UserInfo> }) {
  // Both list components need the same scrolling element. The page's own scrolling is turned off
  // so that this element does the scrolling.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <Page title={t('moreUsers')} scrolls={false} testId="search_user">
      <RefreshListView ref={scroller} list={list} canRefresh={false}>
        <VirtualList rows={list.items} scroller={scroller}>
          {({ userId }) => <FoundPerson key={userId} userId={userId} />}
        </VirtualList>
      </RefreshListView>
    </Page>
  );
});
