/*
 * Lays out a notice list under a header whose button opens a settings panel. The panel state, the
 * mute flag and the items live in the `NoticeList` passed in, so the page itself holds nothing but
 * a ref. Items go from `list.items` through the virtual list to the caller's `children`, which
 * draws the rows.
 */
import { observer } from 'mobx-react-lite';
import { type ReactElement, useRef } from 'react';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { DropdownPanel, DropdownPanelRow } from '@/ui_kit/panels/DropdownPanel';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import type { NoticeList } from './NoticeList';
import { type NoticeKind, NoticeSkeleton } from './NoticeSkeleton';

/**
 * The cast after the component gives the export a generic call signature, so `children` gets the
 * caller's own item type, not just `{ isUnread: boolean }`.
 */
interface NoticePageProps<Item extends { isUnread: boolean }> {
  notices: NoticeList<Item>;
  title: TextKey;
  kind: NoticeKind;
  /**
   * Nothing here adds a `key`, so the returned element brings its own.
   */
  children: (item: Item) => ReactElement;
  testId: string;
}

/** A page with a list of notices, and a panel to mute them. */
export const NoticePage = observer(function NoticePage<Item extends { isUnread: boolean }>(
  props: NoticePageProps<Item>,
) {
  const { notices, title, kind, children, testId } = props;
  // `togglePanel` is called without its object, and so is `notices.mute` below: both have to be
  // bound to the `NoticeList`.
  const { list, isPanelOpen, togglePanel } = notices;
  // Shared by both list components, so that the virtual list follows the element that scrolls. The
  // page's own scrolling is off.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <Page
      title={t(title)}
      hasDivider
      scrolls={false}
      testId={testId}
      end={
        <Pressable label={t('settings')} aria-expanded={isPanelOpen} onClick={togglePanel}>
          <Icon name="assets/svgs/button_pure_func_44.svg" width={44} />
        </Pressable>
      }
    >
      <DropdownPanel isOpen={isPanelOpen} onClose={togglePanel} height={55} testId="settings">
        <DropdownPanelRow icon="convo_bell_40" text={t('muteNotifications')}>
          <AppSwitch label={t('muteNotifications')} value={notices.isMuted} onChange={notices.mute} />
        </DropdownPanelRow>
      </DropdownPanel>
      <RefreshListView
        ref={scroller}
        list={list}
        skeleton={<NoticeSkeleton kind={kind} />}
        placeholder={<EmptyPlaceholder />}
      >
        <VirtualList rows={list.items} scroller={scroller}>
          {children}
        </VirtualList>
      </RefreshListView>
    </Page>
  );
}) as <Item extends { isUnread: boolean }>(props: NoticePageProps<Item>) => ReactElement;
