import { type Browser, chromium, type LaunchOptions } from 'playwright-core';
import { findChromium, findHeadlessShell } from '../../scripts/browsers';

/** `cameraVideo` is the path of an MJPEG file that the simulated camera plays. */
export const launchOptions = (cameraVideo?: string) => ({
  executablePath: findChromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--use-fake-device-for-media-stream',
    // Without a camera video, don't optimize WebAssembly code. Only face detection in a video runs long
    // enough to benefit.
    cameraVideo ? `--use-file-for-fake-video-capture=${cameraVideo}` : '--js-flags=--liftoff-only',
  ],
});

const browsers = new Map<string, Promise<Browser>>();

/** Returns the full browser, which is shared by all tests with the same camera video. */
export const openBrowser = (cameraVideo = ''): Promise<Browser> =>
  launchOnce(cameraVideo, launchOptions(cameraVideo));

/** Returns a faster browser, which supports no camera, microphone or notifications. */
export const openHeadlessShell = (): Promise<Browser> =>
  launchOnce('headless shell', { ...launchOptions(), executablePath: findHeadlessShell() ?? findChromium() });

function launchOnce(key: string, options: LaunchOptions): Promise<Browser> {
  const browser = browsers.get(key) ?? chromium.launch(options);
  browsers.set(key, browser);
  return browser;
}
