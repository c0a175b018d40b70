/** Received bytes, or a packet that was about to be sent, violate the protocol. */
export class FormatError extends Error {
  override name = 'FormatError';
}
