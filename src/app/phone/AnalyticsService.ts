import type { Analytics } from '@/device/sdk/analytics';

/** Counts what users do. It begins with the consent; events from before, or without the SDK, are dropped. */
export class AnalyticsService {
  private ready = false;

  constructor(private readonly sdk: Analytics) {}

  async start(appKey: string): Promise<void> {
    try {
      await this.sdk.platformVersion();
      await this.sdk.initialise(appKey, 'default');
      await this.sdk.collectPagesManually();
      this.ready = true;
    } catch {
      this.ready = false;
    }
  }

  reportAnalyticsEvent(name: string, properties: Record<string, string>): void {
    if (!this.ready) return;
    this.sdk.event(name, properties).catch(() => {
      this.ready = false;
    });
  }
}
