import { createClient } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { createGatewayTransport } from '@/device/gateway';

const client = createClient(Login, createGatewayTransport());

/**
 * Returns how long one API call takes, in milliseconds. host.bench.ts opens this page and calls the function.
 */
const timeCall = async () => {
  const start = performance.now();
  await client.getPublicKey({});
  return performance.now() - start;
};

declare global {
  interface Window {
    timeCall: typeof timeCall;
  }
}
window.timeCall = timeCall;
