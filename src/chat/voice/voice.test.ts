import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { SessionScope } from '@/app/session/SessionScope';
import type { PlayingSound } from '@/device/voice/playSound';
import type { VoiceRecording } from '@/device/voice/recordVoice';
import { emptyMessage } from '@/im/client/store/incoming';
import { VoiceContent } from '@/im/contents';
import { startTestApp } from '@/start/testApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { VoiceInput } from './VoiceInput';
import { VoicePlayer } from './VoicePlayer';

vi.mock('@/device/permissions', () => ({ permissions: { microphone: async () => true } }));

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval', 'Date'] }));
afterEach(() => {
  for (const layer of navigator.open) navigator.close(layer);
  vi.useRealTimers();
});

describe('a held button', () => {
  async function open(openMicrophone = async () => {}) {
    const { services, enterState } = await startTestApp({ preferences: { permission_audio: true } });
    const sent = vi.fn(async (_: unknown) => true);
    let interrupt = () => {};
    const recording = {
      interrupted: new Promise<void>((resolve) => {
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
    const visit = () =>
      new VoiceInput(services, { ensureCanSend, sendContent: sent }, '7_voice_quon-8', record);
    const voice = visit();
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

  it('sends what was said when it is let go, and nothing that was too short or slid away', async () => {
    const { voice, sent, recording, pass } = await open();
    await voice.hold();
    await pass(800);
    await voice.release();
    expect([overlay.toast?.text, recording.discard.mock.calls.length]).toEqual(['说话时间太短', 1]);

    await voice.hold();
    await pass(3100);
    voice.slide(70);
    expect(voice.willCancel).toBe(true);
    await voice.release();
    expect(recording.discard).toHaveBeenCalledTimes(2);

    await voice.hold();
    await pass(3100);
    voice.slide(70);
    voice.slide(40);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('discards what is slid away, also when the voice before it has only just gone up', async () => {
    const { voice, sent, recording, pass } = await open();
    let goUp = (_isSent: boolean) => {};
    sent.mockReturnValueOnce(new Promise((resolve) => (goUp = resolve)));
    await voice.hold();
    await pass(3100);
    const first = voice.release();
    await voice.hold();
    await pass(2100);
    voice.slide(70);
    goUp(true);
    await first;
    await voice.release();
    expect([secondsOf(sent), recording.discard.mock.calls.length]).toEqual([[3], 1]);
  });

  it('sends by itself after 59 seconds, and not again when the finger leaves', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    await pass(70_000);
    await voice.release();
    expect([secondsOf(sent), voice.isRecording]).toEqual([[59], false]);
  });

  it('listens only to whoever may write, and keeps what was said until it can be sent', async () => {
    const { voice, sent, ensureCanSend, recording, pass, files } = await open();
    ensureCanSend.mockResolvedValueOnce(false);
    await voice.hold();
    expect(voice.isRecording).toBe(false);

    await voice.hold();
    await pass(3100);
    sent.mockResolvedValueOnce(false);
    vi.spyOn(files, 'add').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'));
    const released = voice.release();
    for (const why of ['a full phone', 'a ban']) {
      await vi.waitFor(() => expect(navigator.top?.props.title, why).toBe("语音 3''"));
      navigator.close(navigator.top, true);
    }
    await released;
    expect(overlay.toast?.text).toContain('存储空间不足');
    expect([secondsOf(sent), recording.discard.mock.calls]).toEqual([[3, 3], []]);
  });

  // Of a finger that leaves together with the app, a phone doesn't always tell.
  it.each(['the finger', 'the user'])('closes a microphone that opens after %s has left', async (who) => {
    let answer = () => {};
    const { voice, recording, enterState } = await open(() => new Promise((resolve) => (answer = resolve)));
    const held = voice.hold();
    await vi.waitFor(() => expect(answer.length).toBe(1));
    if (who === 'the finger') await voice.release();
    else for (const state of ['hidden', 'resumed'] as const) enterState(state);
    answer();
    await held;
    expect([voice.isRecording, recording.discard.mock.calls.length]).toEqual([false, 1]);
  });

  it.each(['the microphone is taken away', 'the user leaves the app'])(
    'asks what becomes of the words when %s',
    async (what) => {
      const { voice, sent, recording, interrupt, pass, enterState } = await open();
      await voice.hold();
      await pass(5000);
      if (what.includes('microphone')) interrupt();
      else enterState('hidden');
      await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
      // A notification or banner would lead past it.
      expect(navigator.isHeld).toBe(true);
      // What he says before he answers is no part of it.
      expect([recording.stop.mock.calls.length, sent.mock.calls]).toEqual([1, []]);
      navigator.close(navigator.top, true);
      await vi.waitFor(() => expect(secondsOf(sent)).toEqual([5]));
    },
  );

  it.each([
    ['the app is ended', true],
    ['the app is ended', false],
    ['another phone logs its user out', true],
  ])('asks again when %s before the answer, and not after it: %s', async (what, answer) => {
    const { services, voice, visit, sent, pass } = await open();
    await voice.hold();
    await pass(5000);
    const interrupted = voice.interrupt();
    await vi.waitFor(() => expect(navigator.open).toHaveLength(1));
    if (what.includes('logs')) {
      await services.currentUser.session.end(services.reportError);
      navigator.close();
      await interrupted;
      services.currentUser.session = new SessionScope();
    }
    const before = navigator.open;
    const resumed = visit().resume();
    await vi.waitFor(() => expect(navigator.open).toHaveLength(before.length + 1));
    expect(navigator.top?.props.title).toBe("语音 5''");
    navigator.close(navigator.top, answer);
    await resumed;
    expect(secondsOf(sent)).toEqual(answer ? [5] : []);
    await visit().resume();
    expect(navigator.open).toEqual(before);
  });
});

it('of two voices only the last one is heard, none that comes after the user has left, and a damaged one says so', async () => {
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

  // On a slow line an impatient finger taps again and again before anything is heard.
  const [first] = [player.toggle(one), player.toggle(one), player.toggle(one)];
  await first;
  await vi.waitFor(() => expect(sounds).toHaveLength(3));
  player.stop();
  expect(sounds.map(({ stopped }) => stopped)).toEqual([true, true, true]);

  const coming = player.toggle(one);
  enterState('hidden');
  await coming;
  expect([sounds.length, player.playing]).toEqual([3, undefined]);
});
