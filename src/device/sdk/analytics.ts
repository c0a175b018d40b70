export interface Analytics {
  platformVersion(): Promise<string>;
  initialize(appKey: string, channel: string): Promise<void>;
  /** Turns off automatic page tracking, because the app reports its pages itself. */
  collectPagesManually(): Promise<void>;
  event(name: string, properties: Record<string, string>): Promise<void>;
}

/** Simulates the analytics SDK by writing the events to the browser's console. */
export class ConsoleAnalytics implements Analytics {
  async platformVersion(): Promise<string> {
    return 'simulated';
  }

  async initialize(): Promise<void> {}

  async collectPagesManually(): Promise<void> {}

  async event(name: string, properties: Record<string, string>): Promise<void> {
    console.debug('Analytics event', name, properties);
  }
}
