/*
 * Runs `VoiceInput` with a fake microphone and a fake chat, and checks what becomes of a recording
 * after a release, a slide, a failure, an interruption or a logout. Each test gets its set-up from
 * `open`, presses with `hold` and lets the faked clock run with `pass`. Questions to the user are
 * layers of `navigator`: a test waits for the layer, then closes it with true to send the
 * recording or false to discard it. Deferred promises keep a send or the microphone pending, so
 * that a test can act in between.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { SessionScope } from '@/app/session/SessionScope';
import type { VoiceRecording } from '@/device/voice/recordVoice';
import type { VoiceContent } from '@/im/contents';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { VoiceInput } from './VoiceInput';

vi.mock('@/device/permissions', () => ({ permissions: { microphone: async () => true } }));

// `TimedRecording` computes its length from `Date.now()` and updates it in `setInterval`, so
// without a fake `Date` every recording would stay at about 0 seconds. `clearInterval` belongs to
// the set because the real one can't stop a fake interval.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval', 'Date'] }));
// The navigator is shared by all tests here, and some end with a question still open. Left there,
// it would upset the layer counts of the next test.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

describe('VoiceInput', () => {
  /** Opens the voice input of a chat with a fake microphone, which `openMicrophone` can delay. */
  async function open(openMicrophone = async () => {}) {
    const { services, enterState } = await startTestApp({ preferences: { permission_audio: true } });
    // Stands for sending a message: true means that it was sent, and false that it failed.
    const sent = vi.fn(async (_: unknown) => true);
    const interruption = createDeferred();
    // Every press in a test gets this same object, so the calls of `stop` and `discard` add up
    // over all its recordings.
    const recording = {
      interrupted: interruption.promise,
      stop: vi.fn(async () => new Blob(['sound'])),
      discard: vi.fn(),
    } satisfies VoiceRecording;
    const record = async () => {
      await openMicrophone();
      return recording;
    };
    const ensureCanSend = vi.fn(async () => true);
    // A new input with the same services and key finds the recordings that an earlier one stored,
    // as when the user opens the chat again.
    const reopen = () =>
      new VoiceInput(services, { ensureCanSend, sendContent: sent }, '7_voice_quon-8', record);
    const voice = reopen();
    // The async variant also lets pending promises continue between the timers.
    const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
    return {
      services,
      voice,
      reopen,
      sent,
      ensureCanSend,
      recording,
      loseMicrophone: interruption.resolve,
      pass,
      enterState,
      files: services.device.files,
    };
  }
  /** The lengths of all voice messages that were sent. */
  const secondsOf = (sent: ReturnType<typeof vi.fn>) =>
    sent.mock.calls.map(([content]) => (content as VoiceContent).timeTrad);

  it('sends the recording when the user releases the button', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    // Lengths are rounded down to whole seconds, so 3.1 seconds count as 3.
    await pass(3100);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('discards a recording that is shorter than a second', async () => {
    const { voice, sent, recording, pass } = await open();
    await voice.hold();
    // 0.8 seconds round down to 0, which is too short to send.
    await pass(800);
    await voice.release();
    expect(overlay.toast?.text).toBe('说话时间太短');
    expect(recording.discard).toHaveBeenCalledOnce();
    expect(sent).not.toHaveBeenCalled();
  });

  it('discards the recording if the finger slides away from the button', async () => {
    const { voice, sent, recording, pass } = await open();
    await voice.hold();
    await pass(3100);
    // The distance from the point of the press. Together with the next test, this places the limit
    // for cancelling between 40 and 70.
    voice.slide(70);
    expect(voice.willCancel).toBe(true);
    await voice.release();
    expect(recording.discard).toHaveBeenCalledOnce();
    expect(sent).not.toHaveBeenCalled();
  });

  it('sends the recording if the finger slides back to the button', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    await pass(3100);
    voice.slide(70);
    voice.slide(40);
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
  });

  it('can discard a recording while an earlier recording is being sent', async () => {
    const { voice, sent, recording, pass } = await open();
    // Keeps the first `release` unfinished while the second recording starts.
    const sending = createDeferred<boolean>();
    sent.mockReturnValueOnce(sending.promise);
    await voice.hold();
    await pass(3100);
    const first = voice.release();
    await voice.hold();
    await pass(2100);
    voice.slide(70);
    // The first send ends while the second press is marked for cancelling. If it cleared that
    // mark, the second recording would be sent too, and the lengths would be 3 and 2.
    sending.resolve(true);
    await first;
    await voice.release();
    expect(secondsOf(sent)).toEqual([3]);
    expect(recording.discard).toHaveBeenCalledOnce();
  });

  it('stops recording after 59 seconds, and sends the recording only once', async () => {
    const { voice, sent, pass } = await open();
    await voice.hold();
    // The length stops at 59, where `onFull` ends the recording without a release. The later
    // `release` finds nothing left to send.
    await pass(70_000);
    await voice.release();
    expect(secondsOf(sent)).toEqual([59]);
    expect(voice.isRecording).toBe(false);
  });

  it('doesn’t record if the user isn’t allowed to write messages', async () => {
    const { voice, ensureCanSend } = await open();
    ensureCanSend.mockResolvedValueOnce(false);
    await voice.hold();
    expect(voice.isRecording).toBe(false);
  });

  it('says that another app may be using the microphone', async () => {
    // Browsers report this error when the microphone exists but can't be opened. `hold` must
    // handle it itself, because a rejection would fail the test at the next line.
    const { voice } = await open(() => Promise.reject(new DOMException('', 'NotReadableError')));
    await voice.hold();
    await vi.waitFor(() => expect(overlay.toast?.text).toBe('相机或麦克风可能正被其他应用使用'));
  });

  it('offers a retry after every failed attempt to send the recording', async () => {
    const { voice, sent, recording, pass, files } = await open();
    await voice.hold();
    await pass(3100);
    // Prepares two failures that strike one after the other. The first attempt fails at
    // `files.add` and never reaches `sent`, the second gets false from `sent`, and the third
    // succeeds. This is why `sent` sees the 3 seconds twice, not three times.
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

  it('tries to save a recording again only after the user has read that the storage is full', async () => {
    const { voice, pass, files } = await open();
    await voice.hold();
    await pass(3100);
    // Only the first call fails. After that, the spy passes calls on to the real `add`.
    const save = vi.spyOn(files, 'add').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'));
    const released = voice.release();
    await vi.waitFor(() => expect(navigator.top?.props.title).toBe("语音 3''"));
    // The question is still open here, so a second call would mean a retry that the user hasn't
    // asked for.
    expect(save).toHaveBeenCalledOnce();
    navigator.close(navigator.top, true);
    await released;
    expect(save).toHaveBeenCalledTimes(2);
  });

  type Page = Awaited<ReturnType<typeof open>>;

  it.each<[string, (page: Page) => unknown]>([
    ['the user releases the button', ({ voice }) => voice.release()],
    [
      'the app is hidden for a moment',
      ({ enterState }) => {
        // The app is visible again before the microphone opens. The press must count as ended all
        // the same, so checking only the current state of the app at that moment wouldn't be
        // enough.
        enterState('hidden');
        enterState('resumed');
      },
    ],
  ])('discards a recording if %s before the microphone opens', async (_, endPress) => {
    const microphone = createDeferred();
    const openMicrophone = vi.fn(() => microphone.promise);
    const page = await open(openMicrophone);
    const holding = page.voice.hold();
    // Waits until `hold` has got as far as opening the microphone. An earlier end of the press
    // would test a different case.
    await vi.waitFor(() => expect(openMicrophone).toHaveBeenCalled());
    // The microphone is still pending, so `release` must finish without waiting for it, or the
    // test would hang here.
    await endPress(page);
    // Now `hold` receives a recording whose press is over, and has to discard it.
    microphone.resolve();
    await holding;
    expect(page.voice.isRecording).toBe(false);
    expect(page.recording.discard).toHaveBeenCalledOnce();
  });

  it.each<[string, (page: Page) => void]>([
    ['the microphone is lost', ({ loseMicrophone }) => loseMicrophone()],
    ['the app is hidden', ({ enterState }) => enterState('hidden')],
  ])('stops the recording and asks whether to send it when %s', async (_, interrupt) => {
    const page = await open();
    const { voice, sent, recording, pass } = page;
    await voice.hold();
    await pass(5000);
    interrupt(page);
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
    const canBannersCloseDialog = !navigator.isBlocked;
    expect(canBannersCloseDialog).toBe(false);
    // The sound is kept by stopping the recording, but nothing is sent before the user agrees.
    expect(recording.stop).toHaveBeenCalledOnce();
    expect(sent).not.toHaveBeenCalled();
    navigator.close(navigator.top, true);
    // The interruption came from outside, so there is no promise of `voice` to await, and the test
    // polls instead.
    await vi.waitFor(() => expect(secondsOf(sent)).toEqual([5]));
  });

  describe('an interrupted recording', () => {
    // Returns while the question is still open. `question` lets a test wait until the input has
    // dealt with the answer.
    async function interruptRecording() {
      const page = await open();
      await page.voice.hold();
      await page.pass(5000);
      const question = page.voice.interrupt();
      await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
      return { ...page, question };
    }
    /** Opens the chat again and answers its question. */
    async function reopenAndAnswer({ reopen }: Page, sends: boolean) {
      // The question of the first input may still be open, so the new one is recognized by one
      // additional layer.
      const layersBefore = navigator.openLayers.length;
      const resuming = reopen().resume();
      await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(layersBefore + 1));
      expect(navigator.top?.props.title).toBe("语音 5''");
      navigator.close(navigator.top, sends);
      await resuming;
    }
    async function expectNoQuestion({ reopen }: Page) {
      // Compares with the layers from before, because an unanswered first question may
      // legitimately still be there.
      const layers = navigator.openLayers;
      await reopen().resume();
      expect(navigator.openLayers).toEqual(layers);
    }

    it.each([
      ['sends', { sends: true, sentSeconds: [5] }],
      ['discards', { sends: false, sentSeconds: [] }],
    ])('is offered again in the chat until the user %s it', async (_, { sends, sentSeconds }) => {
      // The first question is never answered, so the recording has to come from the store. Either
      // answer must remove it from there, which the last step checks.
      const page = await interruptRecording();
      await reopenAndAnswer(page, sends);
      expect(secondsOf(page.sent)).toEqual(sentSeconds);
      await expectNoQuestion(page);
    });

    it('can still be sent after the next login', async () => {
      const page = await interruptRecording();
      const { currentUser, reportError } = page.services;
      // The order matters: the session ends first, and the question closes afterwards without an
      // answer. Such a close must not count as discarding, or the recording would be missing after
      // the next login.
      await currentUser.session.end(reportError);
      navigator.close();
      await page.question;
      currentUser.session = new SessionScope();
      await reopenAndAnswer(page, true);
      expect(secondsOf(page.sent)).toEqual([5]);
      await expectNoQuestion(page);
    });

    it('can still be sent after the next login, even if another recording was interrupted later', async () => {
      const page = await interruptRecording();
      // The first question remains open during this second recording, so two layers are expected
      // below.
      await page.voice.hold();
      await page.pass(2000);
      const secondQuestion = page.voice.interrupt();
      await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(2));
      const { currentUser, reportError } = page.services;
      await currentUser.session.end(reportError);
      for (const layer of navigator.openLayers) navigator.close(layer);
      await Promise.all([page.question, secondQuestion]);

      currentUser.session = new SessionScope();
      const resuming = page.reopen().resume();
      // `UnsentVoices` appends new recordings, so the older one of 5 seconds is offered before the
      // one of 2 seconds.
      for (const title of ["语音 5''", "语音 2''"]) {
        await vi.waitFor(() => expect(navigator.top?.props.title).toBe(title));
        navigator.close(navigator.top, true);
      }
      await resuming;
      expect(secondsOf(page.sent)).toEqual([5, 2]);
      await expectNoQuestion(page);
    });

    it('isn’t offered to the next user if the user logs out while it is being sent', async () => {
      const page = await interruptRecording();
      const { currentUser, reportError } = page.services;
      const sending = createDeferred<boolean>();
      // Keeps the send pending across the logout, so that its failure arrives only in the next
      // session.
      page.sent.mockReturnValueOnce(sending.promise);
      navigator.close(navigator.top, true);
      await vi.waitFor(() => expect(page.sent).toHaveBeenCalled());
      await currentUser.session.end(reportError);
      currentUser.session = new SessionScope();
      sending.resolve(false);
      await page.question;
      // A failed send normally leads to another question. This one belongs to a session that has
      // ended, so nothing may open.
      expect(navigator.openLayers).toEqual([]);
      // The recording was still stored during the send, so opening the chat again offers it.
      await reopenAndAnswer(page, true);
    });

    it('can still be sent after the next login if an earlier attempt has failed', async () => {
      const page = await interruptRecording();
      const { currentUser, reportError } = page.services;
      page.sent.mockResolvedValueOnce(false);
      navigator.close(navigator.top, true);
      await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
      await currentUser.session.end(reportError);
      navigator.close();
      await page.question;
      currentUser.session = new SessionScope();
      await reopenAndAnswer(page, true);
      // Counts both attempts: the one that failed before the logout and the one after the login.
      expect(secondsOf(page.sent)).toEqual([5, 5]);
    });
  });
});
