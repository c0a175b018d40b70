/*
 * Checks which chats a search returns, in which order, and with which text. Each test fills an
 * empty store with messages, and in one case channels, and then searches it. The later tests cover
 * keywords where the fast SQL filter and the exact comparison on normalized text treat a message
 * differently. `find` reduces the hits to their texts, which are empty if several messages of a
 * chat match.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { ChannelType } from './records';
import { ANN, liveMessage, text } from './testRecords';
import { openStore, store } from './testStore';

beforeEach(openStore);

// A hit contains the text of the matching message only if there is exactly one.
const severalMessages = (newest: string) => ({ searchableWord: '', clientMsgNo: newest });
const onlyTheName = { searchableWord: '', clientMsgNo: '' };

/** Returns the text of each hit. */
const find = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);

describe('search', () => {
  it('returns one hit per chat, with the newest match first', () => {
    store.receive([
      liveMessage(1),
      liveMessage(2),
      liveMessage(9, { fromUID: 'b', payload: text('MESSAGE from b') }),
    ]);
    // Ann's two messages both match, so her hit has no text and names only the newer one.
    expect(store.search('message')).toMatchObject([
      { channel: { channelId: 'b' }, searchableWord: 'MESSAGE from b' },
      { channel: { channelId: ANN }, ...severalMessages('message-2') },
    ]);
  });

  it('lists groups with a matching name above groups where only a message matches', () => {
    const group = (channelId: string) => ({ channelId, channelType: ChannelType.group });
    store.receive([
      liveMessage(1, { ...group('runners'), payload: text('Hello') }),
      liveMessage(2, { ...group('talkers'), payload: text('Who joins the NIGHT RUN?') }),
      liveMessage(3, { ...group('left'), payload: text('Hello') }),
      liveMessage(4, { ...group('both'), payload: text('night run at 8') }),
    ]);
    store.saveChannels([
      { ...group('runners'), channelName: 'Wednesday Night Run' },
      { ...group('talkers'), channelName: 'Small talk' },
      { ...group('left'), channelName: 'Old night run' },
      { ...group('both'), channelName: 'Night run 2' },
      { channelId: ANN, channelType: ChannelType.person, channelName: 'Night Run Ann' },
    ]);
    // The group's name matches but its only message doesn't, so it could only be found by name.
    // Without its conversation it must not appear.
    store.deleteConversation(group('left'));
    // 'both' matches by name and by message, but is listed once, with the message's text. Ann is
    // missing because only the names of groups are searched.
    expect(store.search('night run')).toMatchObject([
      { channel: group('both'), searchableWord: 'night run at 8' },
      { channel: group('runners'), ...onlyTheName },
      { channel: group('talkers'), searchableWord: 'Who joins the NIGHT RUN?' },
    ]);
  });

  it('treats SQL wildcards such as % in a keyword as normal characters', () => {
    // Each word comes from a different sender and so gets its own chat. With one match per chat,
    // each hit contains its text.
    store.receive(
      ['100%', '1000', 'a_b', 'acb', 'a\\b'].map((word, index) =>
        liveMessage(index + 1, { fromUID: word, payload: text(word) }),
      ),
    );
    expect(find('0%')).toEqual(['100%']);
    expect(find('_')).toEqual(['a_b']);
    expect(find('\\')).toEqual(['a\\b']);
    // Escaped, this keyword asks for two percent signs in a row, which no word has. As wildcards,
    // they would match all five.
    expect(find('%%')).toEqual([]);
  });

  it.each([
    ['English', 'Hello', 'hello'],
    ['Russian', 'привет', 'Привет'],
    ['German', 'schönes Üben', 'Schönes üben'],
  ])('ignores upper and lower case in %s', (_, words, keyword) => {
    store.receive([liveMessage(1, { payload: text(words) })]);
    // LIKE ignores case only for ASCII letters, so the other letters become `_` in the first
    // filter, and the normalized text decides.
    expect(find(keyword)).toEqual([words]);
  });

  it.each([
    ['an accented word by its plain letters', 'Un café à Genève', 'cafe a gen'],
    ['a name with a stroked letter by its plain letters', 'Sułek is here', 'sulek'],
    ['a plain word by accented letters', 'See you at the cafe', 'Café'],
  ])('finds %s', (_, words, keyword) => {
    store.receive([liveMessage(1, { payload: text(words) })]);
    // Accented texts pass the first filter if the keyword has Latin letters. In the last case the
    // keyword itself loses its accent.
    expect(find(keyword)).toEqual([words]);
  });

  it('finds words with the Turkish letter İ, which turns into two characters in lower case', () => {
    store.receive([liveMessage(1, { payload: text('İyi') })]);
    expect(find('İyi')).toEqual(['İyi']);
  });

  it('doesn’t find a Russian word that differs from the keyword in one letter', () => {
    store.receive([liveMessage(1, { payload: text('привет') })]);
    // Both words become six `_` wildcards in the first filter, so only the second comparison can
    // tell them apart.
    expect(find('примет')).toEqual([]);
  });

  it('finds a link by its label, but not by its URL', () => {
    store.receive([liveMessage(1, { payload: text('See <uri=quonapp://setting/edit>your profile</uri>') })]);
    expect(find('your PROFILE')).toHaveLength(1);
    expect(find('quonapp')).toEqual([]);
    expect(find('uri')).toEqual([]);
  });

  it('finds a phrase that begins before a link and ends in its label', () => {
    store.receive([
      liveMessage(1, { payload: text('请先完成<uri=quonapp://setting/verify>真人认证</uri>。') }),
    ]);
    // In the stored text the link's opening tag interrupts the phrase. The message is found
    // because texts with `</uri>` skip the first filter.
    expect(find('完成真人')).toHaveLength(1);
  });

  it('finds the text next to an emoji, but not the emoji’s internal code', () => {
    store.receive([liveMessage(1, { payload: text('晚上见[1003] 10点') })]);
    // The match is the time after the emoji. '100' and '[1' occur only in the emoji's code, so
    // they find nothing.
    expect(find('10')).toHaveLength(1);
    expect(find('晚上')).toHaveLength(1);
    expect(find('100')).toEqual([]);
    expect(find('[1')).toEqual([]);
  });
});
