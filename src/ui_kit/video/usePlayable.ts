import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { onceOnline } from '@/device/connectivity';
import { createMediaUrl } from '@/device/mediaFile';
import { loadForView } from '../images/loadForView';
import { createPlayableCopy, UnknownFormatError } from './createPlayableCopy';

/** These phones claim to support some video formats that they can't display. */
const UNRELIABLE_DEVICES = /v2334a|pd2334/i;

/**
 * - playable: the browser hasn't rejected the video.
 * - unclear: the browser has rejected it, but maybe only because the connection broke.
 * - rejected: the browser can't play the video's format.
 */
type Verdict = 'playable' | 'unclear' | 'rejected';

/**
 * Returns the URL to play: `src`, or a converted copy if the browser rejects the video's format. The URL is
 * undefined during the conversion. If the conversion fails, it is `src` again, so that the player shows the
 * error. For another `src`, the component must be mounted again.
 *
 * Call `convertIfRejected` when the video fails and when its size is known. It returns true if a copy will
 * replace the video.
 */
export function usePlayable(src: string) {
  const { device, store, reportError } = useServices();
  const [verdict, setVerdict] = useState<Verdict>(() =>
    UNRELIABLE_DEVICES.test(store.getString('device_model')) ? 'rejected' : 'playable',
  );
  /** The URL to play after the conversion. */
  const [convertedSrc, setConvertedSrc] = useState<string>();

  useEffect(() => {
    if (verdict === 'playable') return;
    return loadForView({
      open() {
        const options = { mayBePlayable: verdict === 'unclear' };
        const copy = createPlayableCopy(device.mediaCache, src, options).then(createMediaUrl);
        copy.catch(reportError);
        const revoke = () => copy.then(({ url }) => URL.revokeObjectURL(url)).catch(() => {});
        return { loaded: copy.then(({ url }) => url), release: revoke };
      },
      onLoaded: setConvertedSrc,
      onError(error, retry) {
        setConvertedSrc(src);
        // Retry when the phone is online, because the converter's code may have failed to download.
        return error instanceof UnknownFormatError ? undefined : onceOnline(retry);
      },
    });
  }, [src, verdict, device, reportError]);

  return {
    src: verdict === 'playable' ? src : convertedSrc,
    convertIfRejected(player: HTMLVideoElement): boolean {
      if (verdict !== 'playable' || !isFormatRejected(player)) return false;
      // Browsers also report this error if the connection breaks before the first byte.
      const isNotSupported = player.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
      setVerdict(isNotSupported ? 'unclear' : 'rejected');
      return true;
    },
  };
}

function isFormatRejected({ error, videoWidth }: HTMLVideoElement): boolean {
  // If a browser can't decode the video track, it plays only the audio track and reports no error.
  if (!error) return videoWidth === 0;
  return error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED || error.code === MediaError.MEDIA_ERR_DECODE;
}
