/**
 * Says what went wrong with a connection in the words by which the app knows a passing transport
 * failure that is worth another try. Node names such failures by codes only.
 */
export function describeFailure(error: unknown): string {
  const text = errorChain(error)
    .map((link) => `${(link as NodeJS.ErrnoException).code ?? ''} ${link.message}`)
    .join(' ');
  const known = knownFailures.find(([sign]) => sign.test(text));
  return known ? known[1] : `Error connecting: ${error instanceof Error ? error.message : error}`;
}

const knownFailures: [sign: RegExp, words: string][] = [
  [/ECONNREFUSED/, 'Connection refused'],
  [/ECONNRESET/, 'Connection reset'],
  [/EPIPE/, 'Broken pipe'],
  [/ETIMEDOUT/, 'Timed out waiting for connection'],
  [/GOAWAY|ERR_HTTP2_SESSION_ERROR|ERR_HTTP2_INVALID_SESSION/, 'Connection shutting down (GOAWAY)'],
  [/ERR_HTTP2_STREAM_ERROR/, 'Call ended by the server (RST_STREAM)'],
  [/ERR_HTTP2_STREAM_CANCEL|ERR_STREAM_PREMATURE_CLOSE/, 'Connection closed'],
];

/** The error, what caused it, and so on. An address with several IP addresses fails with one error for each. */
function errorChain(error: unknown): Error[] {
  if (!(error instanceof Error)) return [];
  const causes = error instanceof AggregateError ? error.errors : [error.cause];
  return [error, ...causes.flatMap(errorChain)];
}
