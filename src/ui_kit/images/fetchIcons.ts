import { assetUrl } from './assets';

/** All that lie in the project: the build lists them here. */
declare const ICONS: readonly string[];

/**
 * Has all icons there whenever nothing else is to do: a page that opens for the first time without a network has its
 * own, too. Those that the browser has already cost nothing.
 */
export async function fetchIcons(): Promise<void> {
  for (const name of ICONS) {
    await new Promise((resolve) => requestIdleCallback(resolve));
    const answer = await fetch(assetUrl(name), { cache: 'force-cache', priority: 'low' }).catch(
      () => undefined,
    );
    if (!answer) return;
    await answer.blob();
  }
}
