/*
 * Connects through Node's `net` module and adapts the socket to `ImSocket`, with promises for
 * connecting and writing.
 */
import { connect } from 'node:net';
import type { ImSocket } from './ports';

/** A TCP socket for clients that run in Node.js, such as tests. */
export function openNodeSocket(host: string, port: number): Promise<ImSocket> {
  return new Promise((resolve, reject) => {
    const socket = connect(port, host, () => resolve(wrapped));
    // Once the promise has resolved, a later call of `reject` has no effect.
    socket.on('error', reject);
    const wrapped: ImSocket = {
      listen({ data, error, end }) {
        socket.on('data', data).on('error', error).on('end', end);
      },
      write: (bytes) =>
        new Promise((done, fail) => socket.write(bytes, (error) => (error ? fail(error) : done()))),
      // The empty listener is needed because Node throws an `error` event that has no listener.
      close: () =>
        socket
          .removeAllListeners()
          .on('error', () => {})
          .destroy(),
    };
  });
}
