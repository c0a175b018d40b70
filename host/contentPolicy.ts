import type { ServerResponse } from 'node:http';

/** Where a page of a website is shown: see `serveWebFrame`. */
export const WEB_FRAME = '/web_frame';

const policy = (rules: Record<string, string>) =>
  Object.entries(rules)
    .map((rule) => rule.join(' ').trim())
    .join('; ');

/**
 * What the app's own pages and workers may run, load and reach: only what this host serves, and files that are
 * already on the phone. Text that somebody smuggles into a page stays text, and finds no way out.
 */
export const appPolicy = (host: string, scripts = "'self' 'wasm-unsafe-eval'", connections = '') =>
  policy({
    'default-src': "'self'",
    'script-src': scripts,
    // Only sizes and colours of single elements; scripts can't hide there.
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

/** Vite puts scripts into the page itself, and tells it of changes over a port of its own. */
export const developmentPolicy = (host: string) =>
  appPolicy(host, "'self' 'unsafe-inline' 'wasm-unsafe-eval'", 'ws:');

/** For files from elsewhere: opened as a page, they run nothing and reach nothing. */
export const filePolicy = "default-src 'none'; sandbox";

/** Pages of websites bring all that they need along. Their scripts run, with no way to the app or the network. */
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
 * An empty page that becomes the one that the app hands it. Written into a frame directly, that one would live under
 * the app's own policy, and its scripts would not run.
 */
export function serveWebFrame(response: ServerResponse): void {
  response
    .writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': webFramePolicy,
      // Calls from browser to browser and names that are looked up ahead are beyond that policy.
      'connection-allowlist': '()',
    })
    .end(`<!doctype html><script>(${becomePage})()</script>`);
}

/** Runs in the frame. */
const becomePage = `() => {
  addEventListener('message', ({ source, data }) => {
    if (source !== parent) return;
    document.open();
    document.write(data);
    document.close();
  }, { once: true });
}`;
