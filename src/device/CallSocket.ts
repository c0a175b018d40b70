import { CallConnection } from './CallConnection';

/**
 * Sends all API calls over one WebSocket to the host, which is the server that the app was loaded from. The
 * socket opens with the first call, and again with the next call after a connection failure.
 */
export class CallSocket {
  private connection: CallConnection | undefined;

  constructor(private readonly url: string) {
    // Close the connection when the network is lost. Otherwise, the WebSocket could stay open for minutes.
    globalThis.addEventListener?.('offline', () => this.connection?.close());
  }

  async call(
    path: string,
    headers: Headers,
    message: Uint8Array,
    signal?: AbortSignal | null,
  ): Promise<Response> {
    await this.connection?.closeIfDead();
    signal?.throwIfAborted();
    if (!this.connection || this.connection.isClosed) this.connection = new CallConnection(this.url);
    return this.connection.call(path, headers, message, signal);
  }
}
