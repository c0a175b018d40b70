import { makeObservable, observableRef, runInAction } from 'mobx';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import type { ImSession } from '@/app/session/ImSession';

/**
 * Loads the IM client only when a session starts, because the client is large and would delay the first
 * screens.
 */
export class LazyIm implements ImSession {
  private controller?: ImSession;
  /** Set while the app is in the background. */
  private pause?: { keepConnection: boolean };

  constructor(
    private readonly load: () => Promise<ImSession>,
    /** Whether the signed-in user has chats on this phone. */
    private readonly hasChats: () => boolean,
  ) {
    makeObservable<this, 'controller'>(this, { controller: observableRef });
  }

  get totalUnread(): number {
    return this.controller?.totalUnread ?? 0;
  }

  get syncCount(): number {
    return this.controller?.syncCount ?? 0;
  }

  get isUsedOnOtherDevice(): boolean {
    return this.controller?.isUsedOnOtherDevice ?? false;
  }

  async ensureStarted(): Promise<boolean> {
    const controller = await this.load().catch((error) => {
      retryOnReconnect(() => void this.ensureStarted().catch(() => {}));
      throw error;
    });
    runInAction(() => {
      this.controller = controller;
    });
    // The user may have left the app while the client was loading.
    if (this.pause) controller.onAppPaused(this.pause);
    return controller.ensureStarted();
  }

  onAppPaused(options: { keepConnection: boolean }): void {
    this.pause = options;
    this.controller?.onAppPaused(options);
  }

  onAppResumed(): void {
    this.pause = undefined;
    this.controller?.onAppResumed();
  }

  async unsentTexts(): Promise<string> {
    return (await this.loadIfUsed())?.unsentTexts() ?? '';
  }

  /**
   * Loads the IM client if necessary. Only the client can save drafts and unsent messages before the database
   * is deleted.
   */
  async end(): Promise<void> {
    await (await this.loadIfUsed())?.end();
  }

  private async loadIfUsed(): Promise<ImSession | undefined> {
    return this.controller ?? (this.hasChats() ? this.load() : undefined);
  }
}
