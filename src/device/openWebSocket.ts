/** Opens a WebSocket to the app's host. Chrome before version 125 only accepts absolute ws: and wss: URLs. */
export function openWebSocket(url: string): WebSocket {
  const { href } = new URL(url, globalThis.location?.href);
  const socket = new WebSocket(href.replace(/^http/, 'ws'));
  socket.binaryType = 'arraybuffer';
  return socket;
}
