/** A link that names a place in the app ("quonapp://post/video?id=12") or on the web. */
export interface AppLink {
  text: string;
  scheme: string;
  /** As written: unlike a web address, the app's own links tell capitals apart. */
  host: string;
  path: string;
  query: URLSearchParams;
}

export function parseAppLink(text: string): AppLink | undefined {
  const parts = text.match(/^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)([^?#]*)(?:\?([^#]*))?/i);
  if (!parts) return undefined;
  const [, scheme = '', host = '', path = '', query] = parts;
  return { text, scheme: scheme.toLowerCase(), host, path, query: new URLSearchParams(query) };
}

/** An answer that comes back from WeChat; its own integration reads it. */
export const isWeChatLink = ({ scheme }: AppLink) => scheme.startsWith('wx');

/** The link in what a notification carries: directly, or within "data", as an object or as its JSON text. */
export function linkOfNotification(payload: Record<string, unknown>): AppLink | undefined {
  const link = payload.link ?? asObject(payload.data)?.link;
  return typeof link === 'string' ? parseAppLink(link) : undefined;
}

function asObject(data: unknown): Record<string, unknown> | undefined {
  if (typeof data === 'string') {
    try {
      return asObject(JSON.parse(data));
    } catch {
      return undefined;
    }
  }
  return typeof data === 'object' && data !== null && !Array.isArray(data)
    ? (data as Record<string, unknown>)
    : undefined;
}
