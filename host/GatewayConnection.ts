import {
  type ClientHttp2Session,
  type ClientHttp2Stream,
  type ClientSessionRequestOptions,
  connect,
  type OutgoingHttpHeaders,
} from 'node:http2';
import { authority, type Upstream } from './settings';

export const gatewayTimes = {
  /** A connection that isn't open by then has failed. */
  connect: 10_000,
  /** A connection without calls is closed after this time. */
  idle: 300_000,
  /** An older connection takes no new calls. */
  lifetime: 3_000_000,
};

/** The one HTTP/2 connection to the gateway: the first call opens it, all calls share it, the next one renews it. */
export class GatewayConnection {
  private session: ClientHttp2Session | undefined;
  private openedAt = 0;

  constructor(
    private readonly gateway: Upstream,
    private readonly times = gatewayTimes,
  ) {}

  startCall(headers: OutgoingHttpHeaders, options?: ClientSessionRequestOptions): ClientHttp2Stream {
    if (!this.session || this.session.closed || this.session.destroyed || this.isTooOld()) {
      this.close();
      this.session = this.open();
      this.openedAt = Date.now();
    }
    const { session } = this;
    const call = session.request(headers, options);
    // Nothing tells that a connection died with its network but calls that get no answer: the next one opens another.
    call.once('error', ({ name }) => name === 'AbortError' && session.close());
    return call;
  }

  /** Calls under way still get their answer. */
  close(): void {
    this.session?.close();
  }

  private isTooOld(): boolean {
    return Date.now() - this.openedAt > this.times.lifetime;
  }

  private open(): ClientHttp2Session {
    const session = connect(`${this.gateway.tls ? 'https' : 'http'}://${authority(this.gateway)}`);
    const limit = setTimeout(() => session.destroy(connectTimeout()), this.times.connect);
    session.once('connect', () => clearTimeout(limit));
    session.once('close', () => clearTimeout(limit));
    session.setTimeout(this.times.idle, () => session.close());
    // Every call under way reports the failure itself.
    session.on('error', () => {});
    return session;
  }
}

const connectTimeout = () => Object.assign(new Error('No connection in time'), { code: 'ETIMEDOUT' });
