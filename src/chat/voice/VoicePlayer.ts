import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { isAppVisible } from '@/device/lifecycle';
import { playSound } from '@/device/voice/playSound';
import type { MessageRecord } from '@/im/client/store/records';
import { VoiceContent } from '@/im/contents';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isMediaExpired } from '../model/mediaExpiry';

/** Plays voice messages, one at a time: starting one stops the previous one. */
export class VoicePlayer {
  /** The `clientMsgNo` of the message that is playing or still loading. */
  playing?: string = undefined;
  /** Aborted by `stop`. This ends the sound, or keeps it from starting if its file is still loading. */
  private playback = new AbortController();

  constructor(
    private readonly services: Pick<Services, 'device' | 'openMedia'>,
    private readonly play = playSound,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Downloads a voice message before the user taps it, so that it plays without
   * delay. Ignores errors, because `toggle` tries again and then shows them.
   */
  async prepare(message: MessageRecord): Promise<void> {
    await this.open(message).catch(() => {});
  }

  async toggle(message: MessageRecord): Promise<void> {
    const { clientMsgNo, timestamp } = message;
    const isPlaying = this.playing === clientMsgNo;
    this.stop();
    if (isPlaying) return;
    const { signal } = this.playback;
    this.playing = clientMsgNo;
    try {
      const file = await this.open(message);
      // The user may have left the app during a slow download, and no longer expects a sound.
      if (isAppVisible(this.services.device.lifecycle.state)) await this.play(file, signal);
    } catch {
      if (!signal.aborted) showToast(t(isMediaExpired(timestamp) ? 'contentExpired' : 'loadFailed'));
    }
    // If `signal` is aborted, another message may be playing by now.
    if (!signal.aborted) this.stop();
  }

  stop(): void {
    this.playback.abort();
    this.playback = new AbortController();
    this.playing = undefined;
  }

  /** Called when the user logs out. */
  end(): void {
    this.stop();
  }

  /** Voice messages that were recorded on this phone are read from the local file, if it still exists. */
  private async open({ body, timestamp }: MessageRecord): Promise<Blob> {
    if (body.type !== VoiceContent.type) throw new Error('Not a voice message');
    const { openMedia } = this.services;
    const fetch = () => openMedia(body.url, { fromCacheOnly: isMediaExpired(timestamp) });
    return body.localPath ? openMedia(body.localPath).catch(fetch) : fetch();
  }
}

export const voicePlayerOf = sessionScoped((services) => new VoicePlayer(services));
export const useVoicePlayer = sessionHook(voicePlayerOf);
