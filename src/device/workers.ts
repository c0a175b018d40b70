type Answer<Result> = { result: Result } | { failure: string };

/** Gives a worker one piece of work; it ends with its answer, and so does all the memory that it took. */
export async function askWorker<Result>(
  worker: Worker,
  work: unknown,
  transfer: Transferable[] = [],
): Promise<Result> {
  try {
    return await new Promise<Result>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Answer<Result>>) => {
        if ('result' in data) resolve(data.result);
        else reject(new Error(data.failure));
      };
      worker.onerror = ({ message }) => reject(new Error(message || 'The worker did not start'));
      worker.postMessage(work, transfer);
    });
  } finally {
    worker.terminate();
  }
}

/** The worker's side. A failure travels back too: by itself, the one who waits would never hear of it. */
export function doWork<Work, Result>(work: (order: Work) => Promise<Result>): void {
  self.onmessage = async ({ data }: MessageEvent<Work>) => {
    const answer = await work(data).then(
      (result) => ({ result }),
      (error) => ({ failure: String(error) }),
    );
    self.postMessage(answer);
  };
}
