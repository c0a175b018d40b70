/** Thrown if a received or outgoing packet violates the protocol. */
export class FormatError extends Error {
  override name = 'FormatError';
}
