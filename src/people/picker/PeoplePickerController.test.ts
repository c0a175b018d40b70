/*
 * Runs `PeoplePickerController` and `RecentPeople` in a test app whose back end consists of three
 * faked services. `openPicker` fills the phone's storage, opens a picker, waits until its
 * suggestions have loaded and then empties the request log, so tests see later requests only. The
 * first group of tests leaves the search field empty and checks how recent and suggested people
 * are combined, stored and hidden. The second group types a text and moves the faked timers to get
 * past the search delay.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';
import { PeoplePickerController } from './PeoplePickerController';
import { RecentPeople } from './RecentPeople';

/** The keys under which the phone stores recent and suggested people. */
const RECENT = 'at_users_nearly';
/**
 * Holds a whole reply, `{ users: [...] }`, while the value under `RECENT` is a plain array.
 */
const SUGGESTED = 'at_users_list';

/**
 * Must not be shorter than the picker's own search delay, or `search` would return before the
 * request is sent.
 */
const SEARCH_DELAY_MS = 1000;

/**
 * Person 3 is on two pages, to show that a list keeps each person once. The empty page ends the
 * list, because the picker asks for another page only after a page with people.
 */
const suggestionPages = [[1, 2, 3], [3, 4], []];
const searchResultPages = [[9], [10], []];

/** Users whom the signed-in user has blocked. The server lists them on two pages. */
const blockedIds = [11, 6];

const user = (userId: number) => ({ userId, imUid: `quon-${userId}`, nickname: `user ${userId}` });

interface PickerOptions {
  /** Recent and suggested people that are stored on the phone, by key. */
  stored?: Record<string, unknown>;
  /**
   * Requests for blocked people and for suggestions or search results never settle, so the picker
   * has only stored data to show. Requests for names are still answered.
   */
  isServerSilent?: boolean;
  /** How many recent people the phone stores. */
  maxRecent?: number;
  /** A search for this text fails. */
  failingQuery?: string;
}

/** Opens a picker. The server finds the same people for any text, but no one for "nobody". */
async function openPicker(options: PickerOptions = {}) {
  const { stored = {}, isServerSilent = false, maxRecent, failingQuery } = options;
  const requests: { keyword: string; page: number }[] = [];
  const app = await startTestApp({
    replies: stored,
    preferences: { token: 'token-7' },
    backEnd: (router) => {
      router.service(Blacklist, {
        getList({ last }) {
          if (isServerSilent) return new Promise(() => {});
          const [first, second] = blockedIds;
          // The first request gets person 11 and the cursor 1. The second one sends that cursor
          // and gets person 6 without a new cursor, which ends the list.
          return last ? { list: [{ userId: second }] } : { list: [{ userId: first }], last: 1 };
        },
      });
      router.service(User, {
        // Answers the same whoever is asked for: person 5 has a new nickname, and person 9 has a
        // remark, which the app shows as the alias.
        getMetaByImUids: () => ({
          userMetaMap: {
            'quon-5': { userId: 5, nickname: '新名字' },
            'quon-9': { userId: 9, remark: '老九' },
          },
        }),
      });
      router.service(Relation, {
        getMentionList({ keyword, page }) {
          requests.push({ keyword, page });
          if (isServerSilent) return new Promise(() => {});
          if (keyword === 'nobody') return {};
          if (keyword && keyword === failingQuery) throw new ConnectError('busy', Code.Unavailable);
          const pages = keyword ? searchResultPages : suggestionPages;
          // Pages count from 1, so page 1 is at index 0.
          return { users: pages[page - 1]!.map(user) };
        },
      });
    },
  });
  // Each call reads the same storage anew, so a second instance shows what the first one has
  // really stored.
  const openRecent = () => new RecentPeople(app.services, RECENT, maxRecent);
  const open = () => {
    const recent = openRecent();
    const picker = new PeoplePickerController(app.services, recent);
    picker.ready();
    return { picker, recent };
  };
  const { picker, recent } = open();
  // If the server is silent, this can only succeed with stored suggestions, so tests with
  // `isServerSilent` have to provide some.
  await vi.waitFor(() => expect(picker.suggestions.loaded).toBe(true));
  // Forgets the request for the first page. Emptying the array in place keeps the one that the
  // fake server writes to.
  requests.length = 0;
  return { requests, openAgain: () => open().picker, openRecent, picker, recent, cache: app.services.cache };
}

const shownIds = (picker: PeoplePickerController) => picker.shownPeople.map(({ userId }) => userId);

/**
 * Returns once the delay is over. The reply may still be on its way, so callers wait for the
 * results themselves.
 */
async function search(picker: PeoplePickerController, text: string) {
  picker.search(text);
  await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
}

// Promises and `Date` stay real. While timers are faked, `vi.waitFor` also moves them forward at
// each check.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the people picker without a search text', () => {
  it('lists recent people first, and then the other suggested people page by page', async () => {
    const { requests, picker } = await openPicker({ stored: { [RECENT]: [user(8), user(2)] } });
    // Person 2 is also on the first page of suggestions, but is shown only among the recent
    // people.
    expect(shownIds(picker)).toEqual([8, 2, 1, 3]);
    await picker.suggestions.loadMore();
    expect(shownIds(picker)).toEqual([8, 2, 1, 3, 4]);

    await picker.suggestions.loadMore();
    // The list has ended, so this sends no request.
    await picker.suggestions.loadMore();
    expect(requests.map(({ page }) => page)).toEqual([2, 3]);
  });

  it('moves a picked person to the top of the recent people', async () => {
    const { openAgain, recent } = await openPicker({ stored: { [RECENT]: [user(8), user(2)] } });
    await recent.add(user(2));
    // A new picker reads the list from storage, so this also checks that `add` has saved the new
    // order.
    const later = openAgain();
    await vi.waitFor(() => expect(shownIds(later).slice(0, 2)).toEqual([2, 8]));
  });

  it('stores a picked person without waiting for the server', async () => {
    const { recent, cache } = await openPicker({
      stored: { [RECENT]: [user(8)], [SUGGESTED]: { users: [user(4)] } },
      isServerSilent: true,
    });
    // Only the id goes into the list. The name that is stored with it comes from the cached
    // suggestions.
    void recent.add(user(4));
    await vi.waitFor(async () => {
      expect(await cache.readCachedList(RECENT)).toMatchObject([user(4), user(8)]);
    });
  });

  it('drops the oldest recent person when the list is full, even if the list is still loading', async () => {
    const { openRecent } = await openPicker({
      stored: { [RECENT]: [user(8), user(2)] },
      maxRecent: 2,
    });
    // `add` runs before the stored people are there: the list is first [5], then [5, 8, 2], and
    // the limit of 2 cuts it to [5, 8].
    const recent = openRecent();
    await recent.add(user(5));
    expect(recent.users.map(({ userId }) => userId)).toEqual([5, 8]);
  });

  it('shows the current names of recent people', async () => {
    const { recent } = await openPicker({ stored: { [RECENT]: [{ ...user(5), nickname: '旧名字' }] } });
    await vi.waitFor(() => expect(recent.users).toMatchObject([{ nickname: '新名字' }]));
  });

  it('hides recent people whom the user has blocked', async () => {
    // Person 6 is on the second page of blocked people, so both pages must be loaded before only
    // person 8 is left.
    const { recent } = await openPicker({ stored: { [RECENT]: [...blockedIds, 8].map(user) } });
    await vi.waitFor(() => expect(recent.users).toMatchObject([{ userId: 8 }]));
  });

  it('shows cached suggestions until the server answers', async () => {
    const { picker } = await openPicker({
      stored: { [SUGGESTED]: { users: [user(5)] } },
      isServerSilent: true,
    });
    expect(shownIds(picker)).toEqual([5]);
  });

  it('ignores damaged data about recent people', async () => {
    const { picker } = await openPicker({ stored: { [RECENT]: [{ userId: 'x' }] } });
    expect(shownIds(picker)).toEqual([1, 2, 3]);
  });
});

describe('a search in the people picker', () => {
  it('starts one second after the last key press', async () => {
    const { requests, picker } = await openPicker();
    picker.search('ab');
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS - 100);
    // Restarts the delay, so 1800 ms after the first key press there is still no request.
    picker.search('abc ');
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS - 100);
    expect(requests).toEqual([]);
    // The suggestions disappear with the first key press, before there are any results.
    expect(shownIds(picker)).toEqual([]);

    await vi.advanceTimersByTimeAsync(100);
    await vi.waitFor(() => expect(shownIds(picker)).toEqual([9]));
    // The space at the end of the text isn't sent.
    expect(requests).toEqual([{ keyword: 'abc', page: 1 }]);
  });

  it('loads more results page by page', async () => {
    const { picker } = await openPicker();
    await search(picker, 'abc');
    await vi.waitFor(() => expect(shownIds(picker)).toEqual([9]));
    await picker.list.loadMore!();
    expect(shownIds(picker)).toEqual([9, 10]);
  });

  it('is canceled when the user clears the text', async () => {
    const { requests, picker } = await openPicker();
    picker.search('a');
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS - 100);
    picker.search('');
    // Twice the delay, so that a search still waiting would have started by now.
    await vi.advanceTimersByTimeAsync(2 * SEARCH_DELAY_MS);
    expect(requests).toEqual([]);
    expect(shownIds(picker)).toEqual([1, 2, 3]);
  });

  it('doesn’t overwrite the cached suggestions with its results', async () => {
    const { picker, cache } = await openPicker();
    await search(picker, 'abc');
    await vi.waitFor(() => expect(shownIds(picker)).toEqual([9]));
    // The first page of suggestions has three people, whereas the search has found one.
    expect((await cache.readMap(SUGGESTED))?.users).toHaveLength(3);
  });

  it('shows the aliases that the user has given to people', async () => {
    const { picker } = await openPicker();
    await search(picker, '老九');
    // The search reply contains only a nickname. The alias comes from a second request, so it may
    // appear later than the person.
    await vi.waitFor(() => expect(picker.shownPeople).toMatchObject([{ alias: '老九' }]));
  });

  it('doesn’t report an empty result before the search has finished', async () => {
    const { picker } = await openPicker();
    picker.search('nobody');
    expect(picker.hasNoResults).toBe(false);
    await vi.advanceTimersByTimeAsync(SEARCH_DELAY_MS);
    await vi.waitFor(() => expect(picker.hasNoResults).toBe(true));
    // The empty result belongs to "nobody", so it says nothing about the new text.
    picker.search('nobod');
    expect(picker.hasNoResults).toBe(false);
  });

  it('can be retried after it has failed', async () => {
    const { picker } = await openPicker({ failingQuery: 'a' });
    const untilFailed = () =>
      vi.waitFor(() => expect(picker.list).toMatchObject({ loaded: false, failed: true }));
    await search(picker, 'a');
    await untilFailed();
    // A retry starts without the delay and clears the failure at once. It then fails again, as the
    // server rejects this text each time.
    void picker.list.refresh!();
    expect(picker.list.failed).toBe(false);
    await untilFailed();
    picker.search('b');
    expect(picker.list.failed).toBe(false);
  });
});
