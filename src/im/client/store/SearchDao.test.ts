import { beforeEach, expect, it } from 'vitest';
import { ChannelType } from './records';
import { ANN, packet, text } from './testRecords';
import { openStore, store } from './testStore';

beforeEach(openStore);

it('search returns one hit per chat, with the newest match first', () => {
  store.receive([packet(1), packet(2), packet(9, { fromUID: 'b', payload: text('MESSAGE from b') })]);
  expect(store.search('message')).toMatchObject([
    { channel: { channelId: 'b' }, searchableWord: 'MESSAGE from b' },
    { channel: { channelId: ANN }, searchableWord: '', clientMsgNo: 'no-2' },
  ]);
});

it('search returns groups with a matching name before chats with matching messages', () => {
  const group = (channelId: string) => ({ channelId, channelType: ChannelType.group });
  store.receive([
    packet(1, { ...group('runners'), payload: text('Hello') }),
    packet(2, { ...group('talkers'), payload: text('Who joins the NIGHT RUN?') }),
    packet(3, { ...group('left'), payload: text('Hello') }),
    packet(4, { ...group('both'), payload: text('night run at 8') }),
  ]);
  store.saveChannels([
    { ...group('runners'), channelName: 'Wednesday Night Run' },
    { ...group('talkers'), channelName: 'Small talk' },
    { ...group('left'), channelName: 'Old night run' },
    { ...group('both'), channelName: 'Night run 2' },
    { channelId: ANN, channelType: ChannelType.person, channelName: 'Night Run Ann' },
  ]);
  store.deleteConversation(group('left'));
  expect(store.search('night run')).toMatchObject([
    { channel: group('both'), searchableWord: 'night run at 8' },
    { channel: group('runners'), searchableWord: '', clientMsgNo: '' },
    { channel: group('talkers'), searchableWord: 'Who joins the NIGHT RUN?' },
  ]);
});

it('search treats the wildcards of SQL in a keyword as normal characters', () => {
  store.receive(
    ['100%', '1000', 'a_b', 'acb', 'a\\b'].map((word, index) =>
      packet(index + 1, { fromUID: word, payload: text(word) }),
    ),
  );
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['0%', '_', '\\', '%%'].map(found)).toEqual([['100%'], ['a_b'], ['a\\b'], []]);
});

it('search ignores upper and lower case, also in Russian, German and Turkish', () => {
  const words = ['Hello', 'привет', 'schönes Üben', 'İyi'];
  store.receive(words.map((word, index) => packet(index + 1, { fromUID: word, payload: text(word) })));
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['hello', 'Привет', 'Schönes üben', 'İyi', 'Примет'].map(found)).toEqual([
    ...words.map((word) => [word]),
    [],
  ]);
});

it('search finds the label of a link, but not its target', () => {
  store.receive([packet(1, { payload: text('See <uri=quonapp://setting/edit>your profile</uri>') })]);
  expect(['your PROFILE', 'quonapp', 'uri'].map((word) => store.search(word).length)).toEqual([1, 0, 0]);
});

it('search finds text next to an emoji, but not the emoji’s code', () => {
  store.receive([packet(1, { payload: text('晚上见[1003] 10点') })]);
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['10', '晚上', '100', '[1'].map((word) => found(word).length)).toEqual([1, 1, 0, 0]);
});
