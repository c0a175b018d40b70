import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { SessionScope } from '@/app/session/SessionScope';
import type { VoiceRecording } from '@/device/voice/recordVoice';
import type { VoiceContent } from '@/im/contents';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { VoiceInput } from './VoiceInput';

vi.mock('@/device/permissions', () => ({ permissions: { microphone: async () => true } }));

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval', 'Date'] }));
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

describe('VoiceInput', () => {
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

  it('sends the recording on release', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    await pass(3100);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('discards a recording that is shorter than a second', async () => {
    const { voice, sent, recording, pass } = await open();
    await voice.hold();
    await pass(800);
    await voice.release();
    expect(overlay.toast?.text).toBe('说话时间太短');
    expect(recording.discard).toHaveBeenCalledOnce();
    expect(sent).not.toHaveBeenCalled();
  });

  it('discards the recording if the finger has slid away', async () => {
    const { voice, sent, recording, pass } = await open();
    await voice.hold();
    await pass(3100);
    voice.slide(70);
    expect(voice.willCancel).toBe(true);
    await voice.release();
    expect(recording.discard).toHaveBeenCalledOnce();
    expect(sent).not.toHaveBeenCalled();
  });

  it('sends the recording if the finger has slid away and back', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    await pass(3100);
    voice.slide(70);
    voice.slide(40);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('can discard a recording while the previous one is still being sent', async () => {
    const { voice, sent, recording, pass } = await open();
    let finishSending = (_isSent: boolean) => {};
    sent.mockReturnValueOnce(new Promise((resolve) => (finishSending = resolve)));
    await voice.hold();
    await pass(3100);
    const first = voice.release();
    await voice.hold();
    await pass(2100);
    voice.slide(70);
    finishSending(true);
    await first;
    await voice.release();
    expect([secondsOf(sent), recording.discard.mock.calls.length]).toEqual([[3], 1]);
  });

  it('sends a recording after 59 seconds, and not a second time on release', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    await pass(70_000);
    await voice.release();
    expect([secondsOf(sent), voice.isRecording]).toEqual([[59], false]);
  });

  it("doesn't record if the user may not write", async () => {
    const { voice, ensureCanSend } = await open();
    ensureCanSend.mockResolvedValueOnce(false);
    await voice.hold();
    expect(voice.isRecording).toBe(false);
  });

  it('asks whether to try again until the recording is sent', async () => {
    const { voice, sent, recording, pass, files } = await open();
    await voice.hold();
    await pass(3100);
    sent.mockResolvedValueOnce(false);
    vi.spyOn(files, 'add').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'));
    const released = voice.release();
    for (const reason of ['full storage', 'failed sending']) {
      await vi.waitFor(() => expect(navigator.top?.props.title, reason).toBe("语音 3''"));
      navigator.close(navigator.top, true);
    }
    await released;
    expect(overlay.toast?.text).toContain('存储空间不足');
    expect(secondsOf(sent)).toEqual([3, 3]);
    expect(recording.discard).not.toHaveBeenCalled();
  });

  it.each(['the release', 'hiding the app'])('discards a recording that starts after %s', async (what) => {
    let openMicrophone = () => {};
    const untilOpen = () => new Promise<void>((resolve) => (openMicrophone = resolve));
    const { voice, recording, enterState } = await open(untilOpen);
    const held = voice.hold();
    // `resolve` has a parameter, unlike the initial function.
    await vi.waitFor(() => expect(openMicrophone.length).toBe(1));
    if (what === 'the release') await voice.release();
    else for (const state of ['hidden', 'resumed'] as const) enterState(state);
    openMicrophone();
    await held;
    expect(voice.isRecording).toBe(false);
    expect(recording.discard).toHaveBeenCalledOnce();
  });

  it.each(['the microphone is lost', 'the app is hidden'])(
    'asks whether to send the recording when %s',
    async (what) => {
      const { voice, sent, recording, interrupt, pass, enterState } = await open();
      await voice.hold();
      await pass(5000);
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
    ['a restart', 'sends', true],
    ['a restart', 'discards', false],
    ['a logout', 'sends', true],
  ])('offers an interrupted recording again after %s until the user %s it', async (what, _, answer) => {
    const { services, voice, visit, sent, pass } = await open();
    await voice.hold();
    await pass(5000);
    const interrupted = voice.interrupt();
    await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
    if (what === 'a logout') {
      await services.currentUser.session.end(services.reportError);
      navigator.close();
      await interrupted;
      services.currentUser.session = new SessionScope();
    }
    const before = navigator.openLayers;
    const resumed = visit().resume();
    await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(before.length + 1));
    expect(navigator.top?.props.title).toBe("语音 5''");
    navigator.close(navigator.top, answer);
    await resumed;
    expect(secondsOf(sent)).toEqual(answer ? [5] : []);
    await visit().resume();
    expect(navigator.openLayers).toEqual(before);
  });
});
