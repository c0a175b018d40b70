/** The other side sent bytes that break the protocol, or we were about to. */
export class FormatError extends Error {
  override name = 'FormatError';
}
