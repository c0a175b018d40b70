/** A WebSocket to the host. Before version 125, Chrome takes only whole addresses that begin with "ws". */
export function openWebSocket(address: string): WebSocket {
  const { href } = new URL(address, globalThis.location?.href);
  const socket = new WebSocket(href.replace(/^http/, 'ws'));
  socket.binaryType = 'arraybuffer';
  return socket;
}
