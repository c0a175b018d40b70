import type { Analytics } from '@/device/sdk/analytics';

/**
 * Records what users do, for statistics. Events are dropped until the user has accepted the privacy policy,
 * and after the SDK has failed.
 */
export class AnalyticsService {
  private isReady = false;

  constructor(private readonly sdk: Analytics) {}

  async start(appKey: string): Promise<void> {
    try {
      await this.sdk.platformVersion();
      await this.sdk.initialize(appKey, 'default');
      await this.sdk.collectPagesManually();
      this.isReady = true;
    } catch {
      this.isReady = false;
    }
  }

  reportAnalyticsEvent(name: string, properties: Record<string, string>): void {
    if (!this.isReady) return;
    this.sdk.event(name, properties).catch(() => {
      this.isReady = false;
    });
  }
}
