/** In degrees. */
export interface Position {
  latitude: number;
  longitude: number;
}

/** First as exactly as the phone can, then roughly, which works indoors, then what it knew last. */
const attempts: PositionOptions[] = [
  { enableHighAccuracy: true, timeout: 5000 },
  { timeout: 10_000 },
  { timeout: 0, maximumAge: Number.POSITIVE_INFINITY },
];

/** Where the phone is, as it tells itself. */
export const positioning = {
  /**
   * Whether the app may know; nothing where the user would have to be asked. A browser does that with the first position
   * that it is asked for.
   */
  async isAllowed({ mayAsk }: { mayAsk: boolean }): Promise<boolean | undefined> {
    const { state } = await navigator.permissions.query({ name: 'geolocation' });
    if (state !== 'prompt') return state === 'granted';
    if (!mayAsk) return undefined;
    // Its time begins with the user's answer. That a phone finds no position is no refusal.
    const question = { timeout: 1000, maximumAge: Number.POSITIVE_INFINITY };
    const refusal = await read(question).catch((error) => error.code);
    return refusal !== GeolocationPositionError.PERMISSION_DENIED;
  },

  /** Tells when the user changes his mind outside of the app. */
  async onLeaveChange(listener: () => unknown): Promise<void> {
    const leave = await navigator.permissions.query({ name: 'geolocation' });
    leave.addEventListener('change', listener);
  },

  async locate(): Promise<Position | undefined> {
    for (const attempt of attempts) {
      const position = await read(attempt).catch(() => undefined);
      if (position?.latitude && position.longitude) return position;
    }
    return undefined;
  },
};

const read = (options: PositionOptions) =>
  new Promise<Position>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, options),
  );
