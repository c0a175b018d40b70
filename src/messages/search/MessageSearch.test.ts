/*
 * Tests how `MessageSearch` combines a local search for chats with a request for people. Each test
 * gets a fresh app and controller, and replaces the request with a mock where it must control the
 * reply. A reply of `undefined` stands for a failed request, and an empty list for a successful
 * one without matches. Deferred promises fix the order in which replies arrive.
 */
import { create } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Search } from '@/api/client/search';
import {
  type SearchUserByKeywordReply,
  SearchUserByKeywordReplySchema,
  UserInfoSchema,
} from '@/api/schema/gen/search/v1/search_pb';
import { createDeferred } from '@/app/createDeferred';
import { openController } from '@/app/navigation/testPage';
import { ann, ben, eventually, startWorldForEachTest, type TestApp, world } from '@/test/testWorld';
import { MessageSearch } from './MessageSearch';

let app: TestApp;
let search: MessageSearch;
let closePage: () => void;

startWorldForEachTest();
beforeEach(async () => {
  app = await world.startApp(ann);
  const page = openController(() => new MessageSearch(app.services));
  search = page.controller;
  closePage = page.end;
});
afterEach(() => closePage());

/**
 * IDs follow the position in the list: the first name gets 100, the second 101. The same person
 * therefore keeps the same ID when a later reply adds names at the end.
 */
const peopleNamed = (...names: string[]) =>
  create(SearchUserByKeywordReplySchema, {
    list: names.map((nickname, index) => create(UserInfoSchema, { userId: 100 + index, nickname })),
  });

/**
 * The text must be set first, because `searchNow` takes its keyword from it. The returned promise
 * settles when both searches have finished, so a test can await it or act in between.
 */
const searchFor = (keyword: string): Promise<void> => {
  search.setText(keyword);
  return search.searchNow();
};

/**
 * Waits until the conversation exists, so that a search can find the message. This works for the
 * first message only: after a second one from Ben, the count would be 1 from the start and the
 * wait would end at once.
 */
const receive = async (text: string) => {
  world.say(ben, ann, text);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
};

/**
 * `undefined` means that there is no result to show, which differs from an empty array, the result
 * of a search without matches.
 */
const namesOfFoundPeople = () => search.people.found?.results.items.map(({ nickname }) => nickname);
const foundTexts = () => search.chats.found?.results.map(({ searchableWord }) => searchableWord);

describe('MessageSearch', () => {
  it('ignores late results for the previous keyword', async () => {
    const responses = {
      山: createDeferred<SearchUserByKeywordReply>(),
      山野: createDeferred<SearchUserByKeywordReply>(),
    };
    // Each keyword has its own promise, so the test can answer the second request before the
    // first.
    vi.spyOn(Search, 'searchUserByKeyword').mockImplementation(
      (keyword) => responses[keyword as keyof typeof responses].promise,
    );
    const first = searchFor('山');
    const second = searchFor('山野');
    responses.山野.resolve(peopleNamed('山野来信'));
    await second;
    responses.山.resolve(peopleNamed('小山'));
    await first;
    expect(search.people.found?.query).toBe('山野');
    expect(namesOfFoundPeople()).toEqual(['山野来信']);
  });

  it('shows the previous results until the next search has finished', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValueOnce(peopleNamed('小山'));
    await searchFor('山');
    const response = createDeferred<undefined>();
    // The request for 海 stays open, so the next expectation sees the state during the search. Its
    // failure then clears the list, because the results for 山 don't belong to the new keyword.
    request.mockReturnValueOnce(response.promise);
    const searching = searchFor('海');
    expect(namesOfFoundPeople()).toEqual(['小山']);
    response.resolve(undefined);
    await searching;
    expect(search.people.found).toBeUndefined();
  });

  it('doesn’t report "no results" if the search for people has failed', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValueOnce(undefined);
    await searchFor('海');
    expect(search.hasNoResults).toBe(false);
    // This time the request succeeds with an empty list. Only now have both searches a result for
    // 海, which `hasNoResults` requires.
    request.mockResolvedValueOnce(peopleNamed());
    await search.searchNow();
    expect(search.hasNoResults).toBe(true);
  });

  it('stops offering to repeat a failed search when the user empties the search field', async () => {
    vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(undefined);
    await searchFor('海');
    expect(search.hasFailed).toBe(true);
    // `hasFailed` needs a keyword, so emptying the field is enough and no new search has to
    // succeed.
    search.setText('');
    expect(search.hasFailed).toBe(false);
  });

  it('ignores a space at the end of the keyword', async () => {
    vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(undefined);
    await receive('周六那条山路我走过一次');
    await searchFor('一次 ');
    expect(search.chats.found).toMatchObject({
      query: '一次',
      results: [{ channel: { channelId: ben.uid }, searchableWord: '周六那条山路我走过一次' }],
    });
  });

  it('finds messages on the phone before it sends a request', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword');
    await receive('山路');
    // Sets the text without `searchNow`, so both searches wait for their delays. The one for chats
    // is shorter, and the hit is checked before the request is due.
    search.setText('山');
    await eventually(() => expect(foundTexts()).toEqual(['山路']));
    expect(request).not.toHaveBeenCalled();
  });

  it('shows the first matching chats before the search has finished', async () => {
    vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed());
    await receive('山路');
    // Real hits are fetched before `search` is mocked, so that the mock can hand them out later.
    const hits = await app.im.messages.search('山');
    const finished = createDeferred<typeof hits>();
    let showFirst = (_hits: typeof hits): void => {};
    const findChats = vi.spyOn(app.im.messages, 'search').mockImplementation((_, onFirstHits) => {
      showFirst = onFirstHits!;
      return finished.promise;
    });
    const searching = searchFor('山');
    // The search first waits for the message store to open, so `showFirst` isn't captured yet when
    // `searchFor` returns.
    await eventually(() => expect(findChats).toHaveBeenCalled());
    // An empty first batch is held back, because it would look like a finished search without
    // results. The final result below does replace the hits, even though it is empty.
    showFirst([]);
    expect(foundTexts()).toBeUndefined();
    showFirst(hits);
    expect(foundTexts()).toEqual(['山路']);
    finished.resolve([]);
    await searching;
    expect(foundTexts()).toEqual([]);
  });

  it('finds people even if the phone’s messages can’t be searched', async () => {
    vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed('小山'));
    // `createChatSearch` catches the rejection and reports it. Otherwise the `Promise.all` in
    // `searchNow` would reject and `searchFor` with it.
    vi.spyOn(app.im.messages, 'search').mockRejectedValueOnce(new Error('The disk is damaged'));
    await searchFor('山');
    expect(namesOfFoundPeople()).toEqual(['小山']);
    expect(search.chats).toMatchObject({ isSearching: false, hasFailed: true });
  });

  it('removes a deleted message from its results', async () => {
    vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(undefined);
    await receive('山路');
    await searchFor('山');
    expect(foundTexts()).toEqual(['山路']);
    // The deletion event repeats the search for the query of the current results, which takes a
    // moment, hence the polling.
    await app.im.messages.deleteWithClientMsgNo(search.chats.found!.results[0]!.clientMsgNo);
    await eventually(() => expect(foundTexts()).toEqual([]));
  });

  it('finds new messages when the user repeats a search', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed());
    await searchFor('山');
    await receive('山路');
    request.mockResolvedValue(peopleNamed('小山'));
    await search.searchNow();
    expect(foundTexts()).toEqual(['山路']);
    expect(namesOfFoundPeople()).toEqual(['小山']);
  });

  it('still shows the earlier results if a repeated search fails', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed('小山'));
    await searchFor('山');
    // Unlike a failure for a new keyword, this one keeps the list: a repeated keyword refetches
    // the existing list and returns it whether or not the request succeeded.
    request.mockResolvedValue(undefined);
    await search.searchNow();
    expect(namesOfFoundPeople()).toEqual(['小山']);
    expect(search.hasFailed).toBe(false);
  });

  it('updates its results when the user returns to the app after several hours', async () => {
    const request = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed('小山'));
    await searchFor('山');
    request.mockResolvedValue(peopleNamed('小山', '山野来信'));
    app.enterState('hidden');
    // The mock returns one fixed moment, eight hours ahead. It is needed only while the app
    // resumes, and is removed before the polling so that time moves again.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 60 * 60_000);
    app.enterState('resumed');
    now.mockRestore();
    await eventually(() => expect(namesOfFoundPeople()).toEqual(['小山', '山野来信']));
  });
});
