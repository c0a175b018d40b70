import type { ServerResponse } from 'node:http';

/** The path of the frame that shows websites: see `serveWebFrame`. */
export const WEB_FRAME = '/web_frame';

const policy = (rules: Record<string, string>) =>
  Object.entries(rules)
    .map((rule) => rule.join(' ').trim())
    .join('; ');

/**
 * The content security policy of the app's pages and workers. They can only run and load files from this
 * host, and files on the phone. If an attacker injects code into a page, it neither runs nor sends data.
 */
export const appPolicy = (host: string, scripts = "'self' 'wasm-unsafe-eval'", connections = '') =>
  policy({
    'default-src': "'self'",
    'script-src': scripts,
    // The app sets sizes and colors with inline styles, which can't contain scripts.
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' data: blob:",
    'media-src': "'self' data: blob:",
    'font-src': "'self' data:",
    'connect-src': `'self' data: blob: ${connections}`,
    'frame-src': host + WEB_FRAME,
    'frame-ancestors': "'self'",
    'object-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'none'",
  });

/** Vite adds inline scripts to the page, and reports code changes over a WebSocket on another port. */
export const developmentPolicy = (host: string) =>
  appPolicy(host, "'self' 'unsafe-inline' 'wasm-unsafe-eval'", 'ws:');

/** For files from other servers: if one is opened as a page, it can neither run scripts nor send requests. */
export const filePolicy = "default-src 'none'; sandbox";

/**
 * Websites are shown as single documents that contain all their files. Their scripts can run, but have no
 * access to the app or the network.
 */
const webFramePolicy = policy({
  'default-src': "'none'",
  'script-src': "'unsafe-inline' 'unsafe-eval' data:",
  'style-src': "'unsafe-inline' data:",
  'img-src': 'data:',
  'media-src': 'data:',
  'font-src': 'data:',
  'form-action': "'none'",
  'frame-ancestors': "'self'",
  sandbox: 'allow-scripts',
});

/**
 * Serves an empty page, into which the app then writes a website. If the app wrote the website directly into
 * a frame, the app's own policy would apply, and the website's scripts wouldn't run.
 */
export function serveWebFrame(response: ServerResponse): void {
  response
    .writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': webFramePolicy,
      // The content security policy doesn't cover WebRTC and DNS prefetching.
      'connection-allowlist': '()',
    })
    .end(`<!doctype html><script>(${writeReceivedPage})()</script>`);
}

/**
 * The script of the page that `serveWebFrame` returns. It replaces the page's content with the HTML that the
 * app sends. Only the first message from the app counts, because later ones are meant for the website.
 */
const writeReceivedPage = `() => {
  addEventListener('message', function writePage({ source, data }) {
    if (source !== parent) return;
    removeEventListener('message', writePage);
    document.open();
    document.write(data);
    document.close();
  });
}`;
