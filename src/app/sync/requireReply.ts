import { Code, ConnectError } from '@connectrpc/connect';

/** Turns a missing reply into an error, for callers that must not mistake it for an empty one. */
export function requireReply<Reply>(reply: Reply | undefined): Reply {
  if (reply === undefined) throw new ConnectError('The server did not answer', Code.Unavailable);
  return reply;
}
