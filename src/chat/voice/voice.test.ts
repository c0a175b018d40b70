/*
 * Runs `VoiceInput` together with the real `VoiceSender` through whole presses: hold, slide,
 * release, interruption, failed sending and a restart of the app. The microphone and the message
 * sender are fakes, and a fake clock decides how long a recording lasts. The tests then compare
 * the lengths of the sent messages, the number of discarded recordings and the dialogs that the
 * navigator has open. A final test drives `VoicePlayer` with fake sounds.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { SessionScope } from '@/app/session/SessionScope';
import type { PlayingSound } from '@/device/voice/playSound';
import type { VoiceRecording } from '@/device/voice/recordVoice';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { VoiceContent } from '@/im/contents';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { VoiceInput } from './VoiceInput';
import { VoicePlayer } from './VoicePlayer';

vi.mock('@/device/permissions', () => ({ permissions: { microphone: async () => true } }));

// `Date` is faked along with the timers, so that `pass` moves the measured time and the intervals
// by the same amount.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval', 'Date'] }));
// The navigator is shared by all tests in the file, and some of them end with a dialog still open,
// such as the ones that simulate a restart.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

describe('VoiceInput', () => {
  // `openMicrophone` runs before the recording is handed over, so a test can hold back the
  // microphone while the user does something else. Every press in a test gets the same
  // `recording`, so its call counts add up over all presses.
  async function open(openMicrophone = async () => {}) {
    const { services, enterState } = await startTestApp({ preferences: { permission_audio: true } });
    const sent = vi.fn(async (_: unknown) => true);
    let interrupt = () => {};
    const recording = {
      interrupted: new Promise<void>((resolve) => {
        // The promise runs this function at once, so `interrupt` is already the real resolver when
        // `open` returns it.
        interrupt = resolve;
      }),
      stop: vi.fn(async () => new Blob(['sound'])),
      discard: vi.fn(),
    } satisfies VoiceRecording;
    const record = async () => {
      await openMicrophone();
      return recording;
    };
    const ensureCanSend = vi.fn(async () => true);
    // Each visit creates a new `VoiceInput` with the same services and the same key. It therefore
    // finds the unsent recordings that an earlier visit has stored.
    const visit = () =>
      new VoiceInput(services, { ensureCanSend, sendContent: sent }, '7_voice_quon-8', record);
    const voice = visit();
    // The asynchronous variant also lets promises settle between the timers.
    const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
    return {
      services,
      voice,
      visit,
      sent,
      ensureCanSend,
      recording,
      interrupt,
      pass,
      enterState,
      files: services.device.files,
    };
  }
  const secondsOf = (sent: ReturnType<typeof vi.fn>) =>
    sent.mock.calls.map(([content]) => (content as VoiceContent).timeTrad);

  it('sends the recording on release, unless it is too short or the finger has slid away', async () => {
    const { voice, sent, recording, pass } = await open();
    // 800 ms is less than one second, so `release` discards the recording and shows the toast.
    await voice.hold();
    await pass(800);
    await voice.release();
    expect([overlay.toast?.text, recording.discard.mock.calls.length]).toEqual(['说话时间太短', 1]);

    await voice.hold();
    await pass(3100);
    // 70 is more than the cancel distance of 60. The discarded recording is the second one on the
    // shared mock, hence the count of 2 below.
    voice.slide(70);
    expect(voice.willCancel).toBe(true);
    await voice.release();
    expect(recording.discard).toHaveBeenCalledTimes(2);

    await voice.hold();
    await pass(3100);
    voice.slide(70);
    // Sliding back to 40 clears `willCancel` again, so the recording of 3100 ms is sent with a
    // length of 3 seconds.
    voice.slide(40);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('discards a recording that was slid away while the previous one was still being sent', async () => {
    const { voice, sent, recording, pass } = await open();
    let finishSending = (_isSent: boolean) => {};
    // Keeps the first message in the state of being sent until the test calls `finishSending`.
    sent.mockReturnValueOnce(new Promise((resolve) => (finishSending = resolve)));
    await voice.hold();
    await pass(3100);
    const first = voice.release();
    await voice.hold();
    await pass(2100);
    voice.slide(70);
    // The first `release` now finishes in the middle of the second press. It must leave the state
    // of that press alone: the second recording is still discarded, and only the first one, with 3
    // seconds, is sent.
    finishSending(true);
    await first;
    await voice.release();
    expect([secondsOf(sent), recording.discard.mock.calls.length]).toEqual([[3], 1]);
  });

  it('sends a recording after 59 seconds, and not a second time on release', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    // The recording reaches its maximum length during these 70 seconds and is sent as if the
    // button had been released. That ends the press, so the later `release` finds no recording and
    // does nothing.
    await pass(70_000);
    await voice.release();
    expect([secondsOf(sent), voice.isRecording]).toEqual([[59], false]);
  });

  it('records only if the user may write, and asks again while sending fails', async () => {
    const { voice, sent, ensureCanSend, recording, pass, files } = await open();
    // The first press is refused before the microphone opens. `hold` then ends the press itself,
    // so that the next `hold` isn't ignored.
    ensureCanSend.mockResolvedValueOnce(false);
    await voice.hold();
    expect(voice.isRecording).toBe(false);

    await voice.hold();
    await pass(3100);
    // Both failures happen once. On release, saving fails, so nothing is sent and the first dialog
    // opens. After the first confirmation, saving works but sending returns false, which opens the
    // second dialog. The second confirmation succeeds. `sendContent` is therefore called twice,
    // both times with 3 seconds.
    sent.mockResolvedValueOnce(false);
    vi.spyOn(files, 'add').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'));
    const released = voice.release();
    for (const why of ['full storage', 'failed sending']) {
      await vi.waitFor(() => expect(navigator.top?.props.title, why).toBe("语音 3''"));
      navigator.close(navigator.top, true);
    }
    await released;
    expect(overlay.toast?.text).toContain('存储空间不足');
    expect([secondsOf(sent), recording.discard.mock.calls]).toEqual([[3, 3], []]);
  });

  it.each(['the release', 'hiding the app'])('discards a recording that starts after %s', async (what) => {
    let answer = () => {};
    const { voice, recording, enterState } = await open(() => new Promise((resolve) => (answer = resolve)));
    const held = voice.hold();
    // The placeholder function takes no parameter, while the resolver of a promise takes one. A
    // length of 1 therefore means that the microphone has been requested and the press is past the
    // permission checks.
    await vi.waitFor(() => expect(answer.length).toBe(1));
    // Either event aborts the press while there is no recording yet. Returning to the app
    // afterwards must not revive the press, so the microphone that opens late is closed again.
    if (what === 'the release') await voice.release();
    else for (const state of ['hidden', 'resumed'] as const) enterState(state);
    answer();
    await held;
    expect([voice.isRecording, recording.discard.mock.calls.length]).toEqual([false, 1]);
  });

  it.each(['the microphone is lost', 'the app is hidden'])(
    'asks whether to send the recording when %s',
    async (what) => {
      const { voice, sent, recording, interrupt, pass, enterState } = await open();
      await voice.hold();
      await pass(5000);
      // The first case resolves `interrupted` of the recording, the second one reaches the
      // lifecycle listener that `hold` has added. Both end in `VoiceInput.interrupt`.
      if (what.includes('microphone')) interrupt();
      else enterState('hidden');
      await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
      // Notifications and banners can't close the dialog.
      expect(navigator.isBlocked).toBe(true);
      // The recording ends before the user answers.
      expect([recording.stop.mock.calls.length, sent.mock.calls]).toEqual([1, []]);
      navigator.close(navigator.top, true);
      await vi.waitFor(() => expect(secondsOf(sent)).toEqual([5]));
    },
  );

  it.each([
    ['a restart', true],
    ['a restart', false],
    ['a logout', true],
  ])('offers an interrupted recording again after %s, until the user answers (%s)', async (what, answer) => {
    const { services, voice, visit, sent, pass } = await open();
    await voice.hold();
    await pass(5000);
    // Not awaited, because it waits for the answer to the dialog. By the time the dialog is open,
    // the recording is stored as unsent.
    const interrupted = voice.interrupt();
    await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
    if (what === 'a logout') {
      // Ending the session before the dialog closes matters: `ask` then ignores the answer and
      // keeps the recording. With an active session, closing the dialog without confirming would
      // delete it.
      await services.currentUser.session.end(services.reportError);
      navigator.close();
      await interrupted;
      // `VoiceSender` takes the session's signal in its constructor, so the next visit needs a
      // session that hasn't ended.
      services.currentUser.session = new SessionScope();
    }
    // After a simulated restart, the first dialog is still open and counts as one layer. After a
    // logout there is none. The checks below therefore compare with this list instead of fixed
    // numbers.
    const before = navigator.openLayers;
    const resumed = visit().resume();
    await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(before.length + 1));
    expect(navigator.top?.props.title).toBe("语音 5''");
    navigator.close(navigator.top, answer);
    await resumed;
    expect(secondsOf(sent)).toEqual(answer ? [5] : []);
    // Sending and declining both remove the stored entry, so another visit has nothing left to ask
    // about.
    await visit().resume();
    expect(navigator.openLayers).toEqual(before);
  });
});

it('VoicePlayer plays one message at a time, none in the background, and reports a damaged file', async () => {
  const sounds: { stopped: boolean }[] = [];
  const play = async (file: Blob): Promise<PlayingSound> => {
    if ((await file.text()) === 'damaged') throw new Error('No sound');
    const sound = { stopped: false };
    sounds.push(sound);
    return {
      ended: new Promise(() => {}),
      stop: () => {
        sound.stopped = true;
      },
    };
  };
  const { services, enterState } = await startTestApp({});
  const message = async (clientMsgNo: string, text: string) => {
    const { path: localPath } = await services.device.files.add(new Blob([text]));
    return { ...emptyMessage, clientMsgNo, body: VoiceContent.create({ localPath }) };
  };
  const player = new VoicePlayer(services, play);
  const [one, two, damaged] = [
    await message('1', 'one'),
    await message('2', 'two'),
    await message('3', 'damaged'),
  ];
  void player.toggle(one);
  await vi.waitFor(() => expect(sounds).toHaveLength(1));
  void player.toggle(two);
  await vi.waitFor(() => expect(sounds).toHaveLength(2));
  expect([sounds[0]!.stopped, player.playing]).toEqual([true, '2']);
  void player.toggle(two);
  expect([sounds[1]!.stopped, player.playing]).toEqual([true, undefined]);
  await player.toggle(damaged);
  expect([player.playing, overlay.toast?.text]).toEqual([undefined, '加载失败']);

  // The user taps three times while the message is still loading.
  const [first] = [player.toggle(one), player.toggle(one), player.toggle(one)];
  await first;
  await vi.waitFor(() => expect(sounds).toHaveLength(3));
  player.stop();
  expect(sounds.map(({ stopped }) => stopped)).toEqual([true, true, true]);

  // The app is hidden while the file is still being read. `toggle` checks the visibility after
  // that, skips the sound and clears `playing`.
  const coming = player.toggle(one);
  enterState('hidden');
  await coming;
  expect([sounds.length, player.playing]).toEqual([3, undefined]);
});
