/*
 * Checks how partial updates are merged into a stored channel and its `extra` data, through the
 * managers that `startManagers` sets up anew for each test.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { ANN } from '../store/testRecords';
import { startManagers } from './testManagers';

const chat = { channelId: ANN, channelType: 1 };
let im: Awaited<ReturnType<typeof startManagers>>;

beforeEach(async () => {
  im = await startManagers();
});

describe('ChannelManager', () => {
  it('updates one field of a channel without changing its other fields', async () => {
    await im.channels.saveChannel({ ...chat, channelName: 'Ann', mute: true });
    const channel = await im.channels.saveChannel({ ...chat, channelRemark: 'Annie' });
    expect(channel).toMatchObject({ channelName: 'Ann', channelRemark: 'Annie', mute: true });
  });

  it('removes only those `extra` fields of a channel that an update sets to null', async () => {
    await im.channels.saveChannel(chat);
    await im.channels.updateChannelExtra(chat, { draftText: 'hi', hide: 1 });
    expect((await im.channels.updateChannelExtra(chat, { hide: null }))?.extra).toEqual({ draftText: 'hi' });
    // Removing the last entry leaves null, not an empty object: `draftText` was the only one left
    // after `hide` had been removed.
    expect((await im.channels.updateChannelExtra(chat, { draftText: null }))?.extra).toBeNull();
  });

  it('stores no `extra` fields for an unknown channel', async () => {
    expect(await im.channels.updateChannelExtra(chat, { hide: 1 })).toBeUndefined();
    // Reads the channel back, because the undefined result alone wouldn't show that no channel was
    // created.
    expect(await im.channels.getChannel(chat)).toBeUndefined();
  });
});
