/** In degrees. */
export interface Position {
  latitude: number;
  longitude: number;
}

/**
 * The app first tries to get a precise position. Then it tries a rough one, which also works indoors, and
 * finally the last known one.
 */
const attempts: PositionOptions[] = [
  { enableHighAccuracy: true, timeout: 5000 },
  { timeout: 10_000 },
  { timeout: 0, maximumAge: Number.POSITIVE_INFINITY },
];

/** The phone's position, and the permission to read it. */
export const positioning = {
  /**
   * Whether the app may read the position. Undefined if the user hasn't decided yet and `mayAsk` is false.
   */
  async isAllowed({ mayAsk }: { mayAsk: boolean }): Promise<boolean | undefined> {
    const { state } = await navigator.permissions.query({ name: 'geolocation' });
    if (state !== 'prompt') return state === 'granted';
    if (!mayAsk) return undefined;
    // Request a position to make the browser ask for the permission. Any error other than a refusal only
    // means that no position was found.
    const options = { timeout: 1000, maximumAge: Number.POSITIVE_INFINITY };
    const error = await read(options).then(
      () => undefined,
      (error: GeolocationPositionError) => error,
    );
    return error?.code !== GeolocationPositionError.PERMISSION_DENIED;
  },

  /** Calls `listener` when the user changes the permission, for example in the browser's settings. */
  async onPermissionChange(listener: () => unknown): Promise<void> {
    const permission = await navigator.permissions.query({ name: 'geolocation' });
    permission.addEventListener('change', listener);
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
