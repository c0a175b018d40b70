import {
  type ClientHttp2Session,
  type ClientHttp2Stream,
  type ClientSessionRequestOptions,
  connect,
  type OutgoingHttpHeaders,
} from 'node:http2';
import { authority, type Upstream } from './settings';

export const gatewayTimeouts = {
  connectMs: 10_000,
  /** Connections without calls are closed after this time. */
  idleMs: 300_000,
  /** Older connections aren't used for new calls. */
  maxAgeMs: 3_000_000,
};

/**
 * The HTTP/2 connection to the gateway. The first call opens it, and all calls share it. When it is too old
 * or broken, the next call opens a new one.
 */
export class GatewayConnection {
  private session: ClientHttp2Session | undefined;
  private openedAt = 0;

  constructor(
    private readonly gateway: Upstream,
    private readonly timeouts = gatewayTimeouts,
  ) {}

  startCall(headers: OutgoingHttpHeaders, options?: ClientSessionRequestOptions): ClientHttp2Stream {
    if (!this.session || this.session.closed || this.session.destroyed || this.isTooOld()) {
      this.close();
      this.session = this.open();
      this.openedAt = Date.now();
    }
    const { session } = this;
    const call = session.request(headers, options);
    // After a change of the network, the connection is dead, but reports no error, and calls just time out.
    // Close the connection after a timeout, so that the next call opens a new one.
    call.once('error', ({ name }) => {
      if (name === 'AbortError') session.close();
    });
    return call;
  }

  /** Closes the connection once the running calls have finished. */
  close(): void {
    this.session?.close();
  }

  private isTooOld(): boolean {
    return Date.now() - this.openedAt > this.timeouts.maxAgeMs;
  }

  private open(): ClientHttp2Session {
    const session = connect(`${this.gateway.tls ? 'https' : 'http'}://${authority(this.gateway)}`);
    const timeout = setTimeout(() => session.destroy(connectTimeoutError()), this.timeouts.connectMs);
    session.once('connect', () => clearTimeout(timeout));
    session.once('close', () => clearTimeout(timeout));
    session.setTimeout(this.timeouts.idleMs, () => session.close());
    // Ignore errors of the connection, because each running call reports them itself.
    session.on('error', () => {});
    return session;
  }
}

const connectTimeoutError = () => Object.assign(new Error('Connection timed out'), { code: 'ETIMEDOUT' });
