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
 * Carries for the app what a web page can't do itself:
 *
 *   /rpc                 a WebSocket whose gRPC-Web calls are taken to the gateway as gRPC
 *   /tcp?to=HOST:PORT    a WebSocket that is one TCP connection to the IM server
 *   /fetch?url=ADDRESS   a request with a Referer and User-Agent of the app's own
 *   /web_frame           an empty page that shows one of a website
 *
 * Everything else is the app itself. Nothing connects to an address that isn't in the settings.
 */
export function createHost(settings: Settings, serveApp: RequestListener, policy = appPolicy): Server {
  const gateway = new GatewayConnection(settings.gateway);
  const sockets = new WebSocketServer({ noServer: true });

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const { path, query } = readAddress(request);
    if (!isFromApp(request, settings.address)) {
      response.writeHead(403).end('Only the app itself is served here');
    } else if (path === '/fetch') {
      await proxyFetch(settings, query, request, response);
    } else if (path === WEB_FRAME) {
      serveWebFrame(response);
    } else {
      response.setHeader('content-security-policy', policy(request.headers.host!));
      // A site that opens the app in a window of its own can't lead it from page to page.
      response.setHeader('cross-origin-opener-policy', 'same-origin');
      serveApp(request, response);
    }
  };
  const server = createServer((request, response) => {
    // Unheard, a request that nobody can answer would end the host.
    answer(request, response).catch(() => {
      if (response.headersSent) response.destroy();
      else response.writeHead(400).end('This request makes no sense');
    });
  });

  server.on('upgrade', (request, socket, head) => {
    socket.on('error', ignore);
    const { path, query } = readAddress(request);
    const isToIm = path === '/tcp' && query.get('to') === authority(settings.im);
    if (!(isToIm || path === '/rpc') || !isFromApp(request, settings.address)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (page) => {
      page.on('error', ignore);
      if (isToIm) tunnelConnection(page, settings.im);
      else proxyCalls(page, gateway);
    });
  });

  // A browser that reuses a connection just as we close it would lose its request.
  server.keepAliveTimeout = 300_000;
  // Uploads take as long as they take.
  server.requestTimeout = 0;
  server.on('close', () => gateway.close());
  return server;
}

/** Whatever breaks a connection, "close" follows; unheard, the error would end the host. */
const ignore = () => {};

function readAddress({ url = '/' }: IncomingMessage): { path: string; query: URLSearchParams } {
  const [path = '/'] = url.split('?', 1);
  return { path, query: new URLSearchParams(url.slice(path.length)) };
}
