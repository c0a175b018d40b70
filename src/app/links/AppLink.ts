/** A link to a page of the app ("quonapp://post/video?id=12") or to a website. */
export interface AppLink {
  text: string;
  scheme: string;
  /** The host isn't converted to lower case, because the hosts in the app's own links are case-sensitive. */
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

/** Whether the link is a response from WeChat, which the WeChat SDK handles. */
export const isWeChatLink = ({ scheme }: AppLink) => scheme.startsWith('wx');

/**
 * Returns the link in a notification's payload. It is in `link`
 * or `data.link`; `data` can be an object or a JSON string.
 */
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
