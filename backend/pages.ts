/*
 * Answers the empty path with a minimal HTML page and any other path with a 404.
 */
import { WebError, type WebRequest } from './web';
export function pages({ response, path }: WebRequest): void {
  if (path) throw new WebError(404, 'No such page');
  response
    .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
    .end('<!doctype html><title>Quon</title>');
}
