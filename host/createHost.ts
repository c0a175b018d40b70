import {
  createServer,
  type IncomingMessage,
  type RequestListener,
  type Server,
  type ServerResponse,
} from 'node:http';
import { WebSocketServer } from 'ws';
import { appPolicy, serveWebFrame, WEB_FRAME } from './contentPolicy';
import { GatewayConnection } from './GatewayConnection';
import { isFromApp } from './isFromApp';
import { proxyCalls } from './proxyCalls';
import { proxyFetch } from './proxyFetch';
import { authority, type Settings } from './settings';
import { tunnelConnection } from './tunnelConnection';

/**
 * Does for the app what a web page can't do itself:
 *
 *   /rpc                 a WebSocket that forwards gRPC-Web calls to the gateway
 *   /tcp?to=HOST:PORT    a WebSocket that is connected to the IM server over TCP
 *   /fetch?url=URL       an HTTP request with the app's own Referer and User-Agent headers
 *   /web_frame           an empty page into which the app writes a website
 *
 * All other requests receive the app's files. The host connects only to the servers in its settings.
 */
export function createHost(settings: Settings, serveApp: RequestListener, policy = appPolicy): Server {
  const gateway = new GatewayConnection(settings.gateway);
  const sockets = new WebSocketServer({ noServer: true });

  const handleRequest = async (request: IncomingMessage, response: ServerResponse) => {
    const { path, query } = parseUrl(request);
    if (!isFromApp(request, settings.address)) {
      response.writeHead(403).end('This host only serves its own app');
    } else if (path === '/fetch') {
      await proxyFetch(settings, query, request, response);
    } else if (path === WEB_FRAME) {
      serveWebFrame(response);
    } else {
      response.setHeader('content-security-policy', policy(request.headers.host!));
      // Prevents a website that has opened the app in a new window from navigating that window later.
      response.setHeader('cross-origin-opener-policy', 'same-origin');
      serveApp(request, response);
    }
  };
  const server = createServer((request, response) => {
    // An unhandled error would crash the host.
    handleRequest(request, response).catch(() => {
      if (response.headersSent) response.destroy();
      else response.writeHead(400).end('Bad request');
    });
  });

  server.on('upgrade', (request, socket, head) => {
    socket.on('error', ignoreError);
    const { path, query } = parseUrl(request);
    const isToIm = path === '/tcp' && query.get('to') === authority(settings.im);
    if (!(isToIm || path === '/rpc') || !isFromApp(request, settings.address)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (page) => {
      page.on('error', ignoreError);
      if (isToIm) tunnelConnection(page, settings.im);
      else proxyCalls(page, gateway);
    });
  });

  // Browsers close idle connections after at most five minutes. If the host closed a connection first, a
  // request that is already on its way would get lost.
  server.keepAliveTimeout = 360_000;
  // No timeout, because uploads can take arbitrarily long.
  server.requestTimeout = 0;
  server.on('close', () => gateway.close());
  return server;
}

/**
 * An unhandled "error" event would crash the host. A "close" event always follows, so nothing else has to be
 * done.
 */
const ignoreError = () => {};

function parseUrl({ url = '/' }: IncomingMessage): { path: string; query: URLSearchParams } {
  const [path = '/'] = url.split('?', 1);
  return { path, query: new URLSearchParams(url.slice(path.length)) };
}
