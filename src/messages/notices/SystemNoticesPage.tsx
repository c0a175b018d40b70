/*
 * Shows system channels as a column of dated cards. The exported pages differ in channel, title
 * and test id, and share one component that creates the `SystemNotices` controller. Each message
 * is put into the app's language and then drawn according to its content type: text with links, a
 * photo, an operation card, or a hint to upgrade.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { systemAccounts } from '@/api/client/systemAccounts';
import { usePageController } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { formatChatTime } from '@/app/timeLabels';
import type { MessageRecord } from '@/im/client/store/records';
import { ImageContent, type MessageContent, OperationContent, TextContent } from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { OperationCard } from '@/ui_kit/cards/OperationCard';
import { AppImage } from '@/ui_kit/images/AppImage';
import { chatPhotoSize } from '@/ui_kit/images/chatPhotoSize';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { LinkifiedText } from '@/ui_kit/richtext/RichText';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import { SystemNotices } from './SystemNotices';
import styles from './SystemNoticesPage.module.css';

/**
 * `SystemNoticesPage` is a constant defined further down. That works because it is read when this
 * page renders, not when the module loads.
 */
export const OfficialNoticesPage = () => (
  <SystemNoticesPage channelId={systemAccounts.admin} title="channelQuon" testId="message_admin" />
);
export const ReviewNoticesPage = () => (
  <SystemNoticesPage channelId={systemAccounts.reviews} title="channelReviews" testId="message_notify" />
);
export const SparkleNoticesPage = () => (
  <SystemNoticesPage channelId={systemAccounts.sparkles} title="sparkles" testId="message_call" />
);

interface SystemNoticesPageProps {
  channelId: string;
  title: TextKey;
  testId: string;
}

const SystemNoticesPage = observer(function SystemNoticesPage(props: SystemNoticesPageProps) {
  const { channelId, title, testId } = props;
  const { list } = usePageController((services) => new SystemNotices(services, channelId));
  // Goes to both list components, so that the virtual list knows which element scrolls.
  const scroller = useRef<HTMLDivElement>(null);
  // Pulling to refresh is off. New notices arrive through the subscription that `SystemNotices`
  // holds while the page is visible.
  return (
    <Page title={t(title)} background="gray" scrolls={false} testId={testId}>
      <RefreshListView
        ref={scroller}
        list={list}
        canRefresh={false}
        skeleton={<PostListSkeleton kind="place" count={8} />}
        placeholder={<EmptyPlaceholder />}
      >
        <VirtualList rows={list.items} scroller={scroller}>
          {(notice) => <Notice key={notice.clientMsgNo} notice={notice} />}
        </VirtualList>
      </RefreshListView>
    </Page>
  );
});

/**
 * Timestamps are in seconds and are turned into milliseconds: 1700000000 becomes 1700000000000.
 * The body is localized while rendering, so the stored record keeps its other languages.
 */
const Notice = observer(function Notice({ notice }: { notice: MessageRecord }) {
  return (
    <article className={styles.notice}>
      <time className={styles.time}>{formatChatTime(notice.timestamp * 1000)}</time>
      <div className={styles.card}>
        <Content content={localizeContent(notice.body)} />
      </div>
    </article>
  );
});

/**
 * Comparing `type` also narrows the content, so each branch can use the fields of its own type. A
 * type that this app doesn't know ends in the last line, which asks the user to upgrade instead of
 * showing an empty card.
 */
function Content({ content }: { content: MessageContent }) {
  if (content.type === TextContent.type) return <LinkifiedText className={styles.text} text={content.text} />;
  if (content.type === ImageContent.type) return <Photo photo={content} />;
  if (content.type === OperationContent.type) return <OperationCard {...content} />;
  return <p className={`${styles.text} ${styles.unknown}`}>{`【${t('upgradeToView')}】`}</p>;
}

function Photo({ photo }: { photo: ImageContent }) {
  // Sits on a span around the image, which gives the viewer a DOM element to use as the thumbnail.
  const place = useRef<HTMLSpanElement>(null);
  const { url } = photo;
  // `thumbnailOf` is a function, so the ref is read when the viewer asks. It gives null if the row
  // has been unmounted by then.
  const open = () => openViewer({ items: [{ url }], thumbnailOf: () => place.current, closesOnTap: true });
  return (
    <Pressable className={styles.photo} label={t('image')} onClick={() => void open()}>
      <span ref={place}>
        <AppImage source="network" path={url} fit="cover" {...chatPhotoSize(photo)} />
      </span>
    </Pressable>
  );
}
