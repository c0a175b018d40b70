/*
 * Checks how `VoicePlayer` switches between messages and how it handles repeated taps, a hidden
 * app and a damaged file. `openPlayer` saves each sound through the app's file storage and gives
 * the player a fake `play` that logs every sound it starts. The tests compare this log with
 * `playing`, so they see both what would be heard and which message counts as current.
 */
import { describe, expect, it, vi } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { VoiceContent } from '@/im/contents';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { VoicePlayer } from './VoicePlayer';

/** Opens a player with fake sounds. A file that contains the word "damaged" can't be played. */
async function openPlayer() {
  const sounds: { isStopped: boolean }[] = [];
  const play = async (file: Blob, signal: AbortSignal): Promise<void> => {
    if ((await file.text()) === 'damaged') throw new Error('No sound');
    // Reading the text takes a moment, in which `stop` may have aborted the signal. A listener
    // added after that would never fire, and the sound would stay in the log as running.
    signal.throwIfAborted();
    const sound = { isStopped: false };
    sounds.push(sound);
    // The fake sound has no end of its own. A `toggle` that starts one stays pending until the
    // signal is aborted, so the tests don't await it.
    await new Promise<void>((resolve) => {
      signal.addEventListener('abort', () => {
        sound.isStopped = true;
        resolve();
      });
    });
  };
  const { services, enterState } = await startTestApp({});
  const recordedMessage = async (clientMsgNo: string, sound = 'sound') => {
    const { path: localPath } = await services.device.files.add(new Blob([sound]));
    return { ...emptyMessage, clientMsgNo, body: VoiceContent.create({ localPath }) };
  };
  return { player: new VoicePlayer(services, play), sounds, recordedMessage, enterState };
}

describe('VoicePlayer', () => {
  it('stops a voice message when another voice message starts', async () => {
    const { player, sounds, recordedMessage } = await openPlayer();
    void player.toggle(await recordedMessage('first'));
    await vi.waitFor(() => expect(sounds).toEqual([{ isStopped: false }]));
    void player.toggle(await recordedMessage('second'));
    await vi.waitFor(() => expect(sounds).toEqual([{ isStopped: true }, { isStopped: false }]));
    expect(player.playing).toBe('second');
  });

  it('stops a voice message when the user taps it again', async () => {
    const { player, sounds, recordedMessage } = await openPlayer();
    const message = await recordedMessage('message');
    void player.toggle(message);
    await vi.waitFor(() => expect(sounds).toHaveLength(1));
    void player.toggle(message);
    // No waiting is needed, because aborting a signal runs its listeners synchronously.
    expect(sounds).toEqual([{ isStopped: true }]);
    expect(player.playing).toBeUndefined();
  });

  it('starts a voice message only once if the user taps repeatedly while it loads', async () => {
    const { player, sounds, recordedMessage } = await openPlayer();
    const message = await recordedMessage('message');
    // The taps start, stop and start the message again. The second tap aborts the first one's
    // signal, so the first load ends without a sound and only the third tap plays.
    const [firstTap] = [player.toggle(message), player.toggle(message), player.toggle(message)];
    await firstTap;
    await vi.waitFor(() => expect(sounds).toHaveLength(1));
    player.stop();
    expect(sounds).toEqual([{ isStopped: true }]);
  });

  it('doesn’t start a voice message if the user leaves the app while the message loads', async () => {
    const { player, sounds, recordedMessage, enterState } = await openPlayer();
    const tap = player.toggle(await recordedMessage('message'));
    // `toggle` is still waiting for the file here, and checks the visibility only after that.
    enterState('hidden');
    await tap;
    expect(sounds).toEqual([]);
    expect(player.playing).toBeUndefined();
  });

  it('shows an error message if a voice message is damaged', async () => {
    const { player, recordedMessage } = await openPlayer();
    await player.toggle(await recordedMessage('message', 'damaged'));
    expect(overlay.toast?.text).toBe('加载失败');
    expect(player.playing).toBeUndefined();
  });
});
