import type { TestProject } from 'vitest/node';
import { startTestServers } from '../../scripts/testServers';

declare module 'vitest' {
  interface ProvidedContext {
    appAddress: string;
    gatewayAddress: string;
    storeAddress: string;
  }
}

/** Starts a simulated back end and a host, which all browser tests share. */
export default async function setUp({ provide }: TestProject): Promise<() => void> {
  const servers = await startTestServers();
  provide('appAddress', servers.app);
  provide('gatewayAddress', servers.gateway);
  provide('storeAddress', servers.store);
  return servers.stop;
}
