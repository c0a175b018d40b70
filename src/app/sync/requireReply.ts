import { Code, ConnectError } from '@connectrpc/connect';

/** Throws if there is no reply, for callers that would otherwise treat a missing reply like an empty one. */
export function requireReply<Reply>(reply: Reply | undefined): Reply {
  if (reply === undefined) throw new ConnectError('The server did not answer', Code.Unavailable);
  return reply;
}
