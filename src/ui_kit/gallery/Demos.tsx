/*
 * Opens components that can't be shown inside a section because they fill the screen. `demos` maps
 * each label to a function that `Buttons` calls on a tap; most of these come from `pageOpener`,
 * which hands a view to the navigator as a new layer. The demos with state create it inside their
 * own component, so it belongs to the opened page and not to the gallery. The list demo also has a
 * simulated server that is slow and fails at chosen moments.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { AppButton } from '../buttons/AppButton';
import { CityGuide, CreatePlaceGuide, FeedGuide, MapGuide, NearGuide } from '../guides/GuideOverlay';
import { Page } from '../layout/Page';
import { PagedList } from '../lists/PagedList';
import { RefreshListView } from '../lists/RefreshListView';
import { SlidingPanel } from '../panels/SlidingPanel';
import { SlidingPanelState } from '../panels/SlidingPanelState';
import { SwipeBackView } from '../panels/SwipeBackView';
import { CoverPageSkeleton } from '../placeholders/CoverPageSkeleton';
import { InfoPageSkeleton } from '../placeholders/InfoPageSkeleton';
import { PostListSkeleton } from '../placeholders/PostListSkeleton';
import { ReorderableGrid } from '../reorder/ReorderableGrid';
import { openViewer } from '../viewer/openViewer';
import { Buttons } from './Buttons';
import styles from './gallery.module.css';
import { Section } from './Section';

/** Returns a function that opens the page. */
const pageOpener = (view: () => ReactNode) => () => navigator.openLayer({ kind: 'page', name: 'demo', view });

/**
 * Accepts any guide that takes the same props as `MapGuide`. Dismissing a guide goes back one step
 * in the navigator, as its page was opened as a layer.
 */
const guideOpener = (Guide: typeof MapGuide) =>
  pageOpener(() => <Guide onDismiss={() => navigator.back()} />);

/** A list of three pages that load slowly. The second page and the first refresh fail once. */
function startSlowList() {
  // Number of requests for each of the three pages. It belongs to this one list, so a list created
  // later fails at the same points again.
  const requestCounts = [0, 0, 0];
  // A call without a cursor asks for the first page. Cursors are page indexes from 0 to 2, which
  // must stay within `requestCounts`.
  const load = async (page = 0) => {
    // The delay keeps the loading states on the screen long enough to be seen.
    await new Promise((resolve) => setTimeout(resolve, 700));
    // Counts before the checks below, so the first request for a page has the number 1.
    requestCounts[page]!++;
    // Request 1 for page 0 is the initial load and succeeds. Request 2 is the refresh and fails,
    // and request 3 succeeds again.
    const isFirstRefresh = page === 0 && requestCounts[0] === 2;
    const isFirstLoadOfSecondPage = page === 1 && requestCounts[1] === 1;
    // `undefined` instead of a result stands for a failed request; nothing is thrown.
    if (isFirstRefresh || isFirstLoadOfSecondPage) return undefined;
    // Page 0 holds 1 to 20, page 1 holds 21 to 40 and page 2 holds 41 to 60. No number occurs
    // twice, so `ListDemo` can use the items as React keys.
    const items = Array.from({ length: 20 }, (_, index) => page * 20 + index + 1);
    // The last page has no next cursor, which ends the list after 60 items.
    return { items, nextCursor: page < 2 ? page + 1 : undefined };
  };
  const list = new PagedList<number>({ load });
  void list.start();
  return list;
}

const ListDemo = observer(function ListDemo() {
  // Passes the function itself, so that React calls it only for the initial state. Calling it here
  // would create a list and send a request on each render.
  const [list] = useState(startSlowList);
  return (
    <Page title="List" scrolls={false}>
      <RefreshListView list={list} skeleton={<PostListSkeleton kind="user" count={10} />} testId="demo_list">
        {list.items.map((item) => (
          <p key={item} className={styles.line}>
            {item}
          </p>
        ))}
      </RefreshListView>
    </Page>
  );
});

function DrawerDemo() {
  // The panel and the button share this object, which lets the button move the panel from inside
  // the page.
  const [state] = useState(() => new SlidingPanelState());
  return (
    <SlidingPanel state={state} drawer={<p className={styles.line}>Drawer</p>}>
      <Page title="Main">
        <div className={styles.stack}>
          <AppButton height={42} onClick={() => state.toggle()}>
            Toggle
          </AppButton>
        </div>
      </Page>
    </SlidingPanel>
  );
}

function SwipeDemo() {
  return (
    <SwipeBackView onSwiped={() => navigator.back()}>
      <Page title="Swipe back">
        <p className={styles.line}>Pull me to the right.</p>
      </Page>
    </SwipeBackView>
  );
}

function ReorderDemo() {
  const [cells, setCells] = useState([...'ABCDEFG']);
  // Removes the cell first, so `to` is an index in the shortened list. Moving from 0 to 2 turns
  // ABCDEFG into BCDEFG and then BCADEFG, where A has the index 2. `toSpliced` returns copies, so
  // `cells[from]` still finds the moved cell and React gets a new array.
  const move = (from: number, to: number) =>
    setCells(cells.toSpliced(from, 1).toSpliced(to, 0, cells[from]!));
  return (
    <Page title="Reorder">
      <div className={styles.stack} data-testid="reorder">
        <ReorderableGrid onReorder={move}>
          {cells.map((cell) => (
            <div key={cell} className={styles.cell}>
              {cell}
            </div>
          ))}
        </ReorderableGrid>
      </div>
    </Page>
  );
}

const pictures = ['login_bg', 'user_bg_default'].map((name) => ({
  url: `${location.origin}/source/${name}.webp`,
}));

const demos = {
  List: pageOpener(ListDemo),
  Drawer: pageOpener(DrawerDemo),
  'Swipe back': pageOpener(SwipeDemo),
  Reorder: pageOpener(ReorderDemo),
  // The viewer is opened by its own function, so this entry doesn't go through `pageOpener`.
  Pictures: () => void openViewer({ items: pictures, closesOnTap: true }),
  'Loading page': pageOpener(InfoPageSkeleton),
  'Loading cover': pageOpener(CoverPageSkeleton),
  'Guide: map': guideOpener(MapGuide),
  'Guide: near': guideOpener(NearGuide),
  'Guide: city': guideOpener(CityGuide),
  'Guide: posts': guideOpener(FeedGuide),
  'Guide: place': guideOpener(CreatePlaceGuide),
};

/** The section of the UI kit's gallery that opens the components that need a whole page. */
export function Demos() {
  return (
    <Section title="Whole pages">
      <Buttons actions={demos} />
    </Section>
  );
}
