import type { ConnectError } from '@connectrpc/connect';
import { apiEnvironment } from './environment';
import { isClientTimeout, isUnreachable } from './rpcErrors';

/**
 * Remembers which errors the user has already seen. Pages retry automatically, so the same error can occur many
 * times, but the user should see it only once.
 */
class ShownErrors {
  /** The messages that were shown since the user last tapped something. */
  private readonly texts = new Set<string>();
  /** Whether the user knows that the server can't be reached. False again once the server answers. */
  private isOutageKnown = false;

  /** Call this when an API call starts. If the user has just tapped something, all errors are news again. */
  onCall(): void {
    if (apiEnvironment().ui.hasJustTapped) this.texts.clear();
  }

  /** Call this when the server has answered a call, even with an error. */
  onReply(): void {
    this.isOutageKnown = false;
  }

  add(error: ConnectError, text: string): void {
    this.texts.add(text);
    this.isOutageKnown ||= isUnreachable(error);
  }

  /** Whether to show an error to a user who isn't waiting for this call. */
  isNews(error: ConnectError, text: string): boolean {
    const { hasJustTapped } = apiEnvironment().ui;
    if (isClientTimeout(error)) return false;
    if (isUnreachable(error)) return hasJustTapped && !this.isOutageKnown;
    return hasJustTapped || !this.texts.has(text);
  }
}

export const shownErrors = new ShownErrors();
