/** The phone makers' push services behind one plug-in. */
export interface Push {
  /** Notifications that the service shows bring their extras when the user taps them. */
  initialise(onTap: (extras: Record<string, unknown>) => void): Promise<void>;
  /** Where the back end sends this phone's notifications; empty when the phone has no such service. */
  token(): Promise<string>;
}

/** A browser on a machine without outside services has none: the app then notifies by itself. */
export class NoPush implements Push {
  async initialise(): Promise<void> {}

  async token(): Promise<string> {
    return '';
  }
}
