interface OpenedFile {
  /** Resolves to a URL for an `img` or `video` element. */
  loaded: Promise<string>;
  /** Called when the view no longer shows the file. */
  release: () => void;
}

interface LoadHandlers {
  open(): OpenedFile;
  onLoaded(src: string): void;
  /**
   * The handler can call `retry` later, for example when the phone is online again. It returns a function
   * that cancels the planned retry.
   */
  onError(error: unknown, retry: () => void): (() => void) | undefined;
}

/** Loads a file for a view. Returns a disposer. After disposal, no handler is called. */
export function loadForView({ open, onLoaded, onError }: LoadHandlers): () => void {
  let isDisposed = false;
  let cleanUp: (() => void) | undefined;
  const load = () => {
    const { loaded, release } = open();
    cleanUp = release;
    loaded.then(
      (src) => {
        if (!isDisposed) onLoaded(src);
      },
      (error) => {
        if (!isDisposed) cleanUp = onError(error, load);
      },
    );
  };
  load();
  return () => {
    isDisposed = true;
    cleanUp?.();
  };
}
