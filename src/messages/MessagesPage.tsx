/*
 * Shows the Messages tab: a header with buttons for visitors and settings, the settings panel, and
 * a refreshable list with a search button above the conversations. The page gets one controller
 * from `useMessages` and hands it, or its settings, to the parts below. The header button and the
 * panel meet only in those shared settings. In the other direction, the page gives the controller
 * the scrolling element once it is mounted.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteName } from '@/app/navigation/routeTable';
import { t } from '@/app/texts/texts';
import { OtherDeviceNotice } from '@/im/service/OtherDeviceNotice';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { ConversationRows } from './conversations/ConversationRows';
import { ConversationsSkeleton } from './conversations/ConversationsSkeleton';
import { type MessagesController, useMessages } from './MessagesController';
import styles from './MessagesPage.module.css';
import { SettingsPanel } from './SettingsPanel';
import { scrollerOf } from './scrollerOf';
import { SparkleHeader } from './sparkle/SparkleHeader';

/** Pages that the user can open from the Messages tab. Their code is loaded in advance. */
const preloadedPages: RouteName[] = [
  '/convo_convo_person',
  '/convo_message_search',
  '/convo_message_visit',
  '/convo_message_fans',
  '/convo_message_belike',
  '/convo_message_reply',
  '/convo_message_admin',
];

export default observer(function MessagesPage() {
  const messages = useMessages();
  const scroller = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // React fills refs before it runs layout effects, and the list is rendered unconditionally, so
    // `current` is set here. Layout effects of child components run earlier than this one and
    // can't rely on `messages.scroller` yet.
    messages.scroller = scrollerOf(scroller.current!);
  }, [messages]);
  useEffect(() => {
    // Waits for an idle moment, so that loading the other pages doesn't compete with the first
    // rendering of this one.
    requestIdleCallback(() => {
      for (const page of preloadedPages) navigator.pages.preload(page);
    });
  }, []);
  return (
    <Page
      start={<h1 className={styles.title}>{t('messages')}</h1>}
      end={<HeaderButtons messages={messages} />}
      scrolls={false}
      bottom={<OtherDeviceNotice />}
      testId="message_main"
    >
      <SettingsPanel settings={messages.settings} />
      <RefreshListView ref={scroller} list={messages} testId="conversations">
        <div className={styles.head}>
          <Pressable className={styles.search} onClick={() => openNamedRoute('/convo_message_search')}>
            <Icon name="assets/svgs/icon_search.svg" width={17} />
            {t('search')}
          </Pressable>
        </div>
        <SparkleHeader />
        <Conversations messages={messages} scroller={scroller} />
      </RefreshListView>
    </Page>
  );
});

interface MessagesProps {
  messages: MessagesController;
}

const HeaderButtons = observer(function HeaderButtons({ messages }: MessagesProps) {
  // `togglePanel` is called without its object, here and in the settings panel, so it must not
  // depend on how `this` is passed.
  const { isPanelOpen, togglePanel } = messages.settings;
  return (
    <div className={styles.buttons}>
      <Pressable
        className={styles.visitors}
        data-new={messages.hasVisitors}
        label={t('visitors')}
        onClick={() => openNamedRoute('/convo_message_visit')}
      >
        <Icon name="assets/svgs/button_visitor.svg" width={44} />
      </Pressable>
      <Pressable label={t('settings')} aria-expanded={isPanelOpen} onClick={togglePanel}>
        <Icon name="assets/images/message_more_44.svg" width={44} />
      </Pressable>
    </div>
  );
});

const Conversations = observer(function Conversations(
  props: MessagesProps & { scroller: RefObject<HTMLElement | null> },
) {
  const { list, refresh } = props.messages;
  // Known conversations win over the state: if the list has rows while its state is `failed`, the
  // rows stay and no error is shown. The states below matter only for an empty list.
  if (list.keys.length > 0) return <ConversationRows {...props} />;
  // An empty list alone doesn't mean that there are no messages, so that text is reserved for
  // `loaded`.
  switch (list.state) {
    case 'loading':
      return <ConversationsSkeleton />;
    case 'failed':
      return <FailedPlaceholder onRetry={refresh} />;
    case 'loaded':
      return <p className={styles.empty}>{t('noMessages')}</p>;
  }
});
