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
  search.write(word);
  await search.search();
};

it('shows what was found for the newest word, whichever answer comes first', async () => {
  const answers = new Map<string, (reply: ReturnType<typeof peopleNamed> | undefined) => void>();
  vi.spyOn(Search, 'searchUserByKeyword').mockImplementation(
    (word) => new Promise((resolve) => answers.set(word, resolve)),
  );
  const page = new MessageSearch(app.services);
  const found = () => page.people.found?.results.items.map(({ nickname }) => nickname);
  const first = search(page, '山');
  const second = search(page, '山野');
  answers.get('山野')!(peopleNamed('山野来信'));
  await second;
  answers.get('山')!(peopleNamed('小山'));
  await first;
  expect([page.people.found?.query, found()]).toEqual(['山野', ['山野来信']]);

  // Nobody of another name stands under a word that could not be asked for, and it can be asked for again.
  const third = search(page, '海');
  expect(found()).toEqual(['山野来信']);
  answers.get('海')!(undefined);
  await third;
  expect(page.people.found).toBeUndefined();
  const again = page.search();
  answers.get('海')!(peopleNamed());
  await again;
  expect(page.hasNothing).toBe(true);
});

it('finds what was said without the server, and names who said it', async () => {
  const ben = world.person('本');
  world.say(ben, ann, '周六那条山路我走过一次');
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(undefined);
  const { controller: page, end } = openController(() => new MessageSearch(app.services));
  // Keyboards put a space behind a word that they complete.
  await search(page, '一次 ');
  expect(page.chats.found).toMatchObject({
    query: '一次',
    results: [{ channel: { channelId: ben.uid }, searchableWord: '周六那条山路我走过一次' }],
  });
  // The user opens the chat, and thinks better of it.
  await app.im.messages.deleteWithClientMsgNo(page.chats.found!.results[0]!.clientMsgNo);
  await eventually(() => expect(page.chats.found?.results).toEqual([]));
  end();
});

it('whoever looks for the same word again, or comes back after hours, finds what is there by now', async () => {
  const ben = world.person('本');
  const answer = vi.spyOn(Search, 'searchUserByKeyword').mockResolvedValue(peopleNamed());
  const { controller: page, end } = openController(() => new MessageSearch(app.services));
  await search(page, '山');
  expect(page.hasNothing).toBe(true);

  world.say(ben, ann, '山路');
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  answer.mockResolvedValue(peopleNamed('小山'));
  await page.search();
  const found = () => [page.chats.found?.results.length, page.people.found?.results.items.length];
  expect(found()).toEqual([1, 1]);

  // On a line that breaks meanwhile he keeps what he has.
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
