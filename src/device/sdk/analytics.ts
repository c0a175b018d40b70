/** The analytics SDK. */
export interface Analytics {
  platformVersion(): Promise<string>;
  initialise(appKey: string, channel: string): Promise<void>;
  /** From now on the app itself reports which page is shown. */
  collectPagesManually(): Promise<void>;
  event(name: string, properties: Record<string, string>): Promise<void>;
}

/** Stands in for the SDK: nothing leaves the phone, the console's debug lines show what would. */
export class ConsoleAnalytics implements Analytics {
  async platformVersion(): Promise<string> {
    return 'stand-in';
  }

  async initialise(): Promise<void> {}

  async collectPagesManually(): Promise<void> {}

  async event(name: string, properties: Record<string, string>): Promise<void> {
    console.debug('Analytics event', name, properties);
  }
}
