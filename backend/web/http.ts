import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Backend } from '../backend';

export interface HttpRequest {
  backend: Backend;
  request: IncomingMessage;
  response: ServerResponse;
  /** The part of the path after the site's name, decoded and without its leading slash. */
  path: string;
  query: URLSearchParams;
}

/** A site throws this error to send a response with this status and message. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export function sendJson(response: ServerResponse, value: unknown): void {
  response.writeHead(200, { 'content-type': 'application/json; charset=utf-8' }).end(JSON.stringify(value));
}

const MAX_JSON_LENGTH = 100_000;

/** Reads a JSON object from the body of a request. An empty body counts as an empty object. */
export async function readJson(request: IncomingMessage): Promise<Record<string, unknown>> {
  let text = '';
  for await (const chunk of request.setEncoding('utf8')) {
    text += chunk;
    if (text.length > MAX_JSON_LENGTH) throw new HttpError(413, 'Too long');
  }
  try {
    const value: unknown = JSON.parse(text || '{}');
    if (typeof value === 'object' && value !== null && !Array.isArray(value)) return { ...value };
  } catch {
    // Invalid JSON causes the same error as JSON that isn't an object.
  }
  throw new HttpError(400, 'The body must be a JSON object');
}
