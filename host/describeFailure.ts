/**
 * Describes a connection error in words that the app recognizes as temporary, so that the app retries the
 * call. Node only provides error codes.
 */
export function describeFailure(error: unknown): string {
  const text = errorChain(error)
    .map((link) => `${(link as NodeJS.ErrnoException).code ?? ''} ${link.message}`)
    .join(' ');
  const known = knownErrors.find(([pattern]) => pattern.test(text));
  return known ? known[1] : `Error connecting: ${error instanceof Error ? error.message : error}`;
}

const knownErrors: [pattern: RegExp, description: string][] = [
  [/ECONNREFUSED/, 'Connection refused'],
  [/ECONNRESET/, 'Connection reset'],
  [/EPIPE/, 'Broken pipe'],
  [/ETIMEDOUT/, 'Timed out waiting for connection'],
  [/GOAWAY|ERR_HTTP2_SESSION_ERROR|ERR_HTTP2_INVALID_SESSION/, 'Connection shutting down (GOAWAY)'],
  [/ERR_HTTP2_STREAM_ERROR/, 'Call ended by the server (RST_STREAM)'],
  [/ERR_HTTP2_STREAM_CANCEL|ERR_STREAM_PREMATURE_CLOSE/, 'Connection closed'],
];

/** Returns the error and its causes. If a host name has several IP addresses, there is one cause for each. */
function errorChain(error: unknown): Error[] {
  if (!(error instanceof Error)) return [];
  const causes = error instanceof AggregateError ? error.errors : [error.cause];
  return [error, ...causes.flatMap(errorChain)];
}
