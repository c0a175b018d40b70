import { create } from '@bufbuild/protobuf';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Search } from '@/api/client/search';
import { SearchUserByKeywordReplySchema, UserInfoSchema } from '@/api/schema/gen/search/v1/search_pb';
import { openController } from '@/app/navigation/testPage';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { MessageSearch } from './MessageSearch';

let world: AppWorld;
let ann: Person;
let app: TestApp;

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await world.end();
});

const peopleNamed = (...names: string[]) =>
  create(SearchUserByKeywordReplySchema, {
    list: names.map((nickname, index) => create(UserInfoSchema, { userId: 100 + index, nickname })),
  });

const search = async (search: MessageSearch, word: string) => {
  search.setText(word);
  await search.search();
};

it('MessageSearch ignores late responses for previous keywords', async () => {
  const respond = new Map<string, (reply: ReturnType<typeof peopleNamed> | undefined) => void>();
  vi.spyOn(Search, 'searchUserByKeyword').mockImplementation(
    (word) => new Promise((resolve) => respond.set(word, resolve)),
  );
  const page = new MessageSearch(app.services);
  const found = () => page.people.found?.results.items.map(({ nickname }) => nickname);
  const first = search(page, '山');
  const second = search(page, '山野');
  respond.get('山野')!(peopleNamed('山野来信'));
  await second;
  respond.get('山')!(peopleNamed('小山'));
  await first;
  expect([page.people.found?.query, found()]).toEqual(['山野', ['山野来信']]);

  // After a failed request, the people for the previous keyword disappear.
  const third = search(page, '海');
  expect(found()).toEqual(['山野来信']);
  respond.get('海')!(undefined);
  await third;
  expect(page.people.found).toBeUndefined();
  const again = page.search();
  respond.get('海')!(peopleNamed());
  await again;
  expect(page.hasNoResults).toBe(true);
});

it('MessageSearch finds messages on the phone, and removes those that are deleted', async () => {
  const ben = world.person('本');
  world.say(ben, ann, '周六那条山路我走过一次');
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(undefined);
  const { controller: page, end } = openController(() => new MessageSearch(app.services));
  // Keyboards add a space after a completed word.
  await search(page, '一次 ');
  expect(page.chats.found).toMatchObject({
    query: '一次',
    results: [{ channel: { channelId: ben.uid }, searchableWord: '周六那条山路我走过一次' }],
  });
  // The user opens the chat and deletes the message.
  await app.im.messages.deleteWithClientMsgNo(page.chats.found!.results[0]!.clientMsgNo);
  await eventually(() => expect(page.chats.found?.results).toEqual([]));
  end();
});

it('MessageSearch updates its results when the user searches again or returns after hours', async () => {
  const ben = world.person('本');
  const answer = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed());
  const { controller: page, end } = openController(() => new MessageSearch(app.services));
  await search(page, '山');
  expect(page.hasNoResults).toBe(true);

  world.say(ben, ann, '山路');
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  answer.mockResolvedValue(peopleNamed('小山'));
  await page.search();
  const found = () => [page.chats.found?.results.length, page.people.found?.results.items.length];
  expect(found()).toEqual([1, 1]);

  // If the connection fails, the previous results stay.
  answer.mockResolvedValue(undefined);
  await page.search();
  expect([...found(), page.people.hasFailed]).toEqual([1, 1, false]);

  answer.mockResolvedValue(peopleNamed('小山', '山野来信'));
  app.enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 60 * 60_000);
  app.enterState('resumed');
  now.mockRestore();
  await eventually(() => expect(found()).toEqual([1, 2]));
  end();
});
