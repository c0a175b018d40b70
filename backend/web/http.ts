import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Backend } from '../backend';

export interface HttpRequest {
  backend: Backend;
  request: IncomingMessage;
  response: ServerResponse;
  /** What follows the site's name, decoded and without its leading slash. */
  path: string;
  query: URLSearchParams;
}

/** Answers a request that can't be served, with a reason for people. */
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

const mostJson = 100_000;

/** The JSON object in a request's body; an empty body counts as an empty object. */
export async function readJson(request: IncomingMessage): Promise<Record<string, unknown>> {
  let text = '';
  for await (const chunk of request.setEncoding('utf8')) {
    text += chunk;
    if (text.length > mostJson) throw new HttpError(413, 'Too long');
  }
  try {
    const value: unknown = JSON.parse(text || '{}');
    if (typeof value === 'object' && value !== null && !Array.isArray(value)) return { ...value };
  } catch {
    // Told below, like any other text that isn't an object.
  }
  throw new HttpError(400, 'The body must be a JSON object');
}
