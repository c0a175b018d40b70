import type { TestProject } from 'vitest/node';
import { startTrialServers } from '../../scripts/trialServers';

declare module 'vitest' {
  interface ProvidedContext {
    appAddress: string;
    gatewayAddress: string;
    storeAddress: string;
  }
}

/** One back end and one host for all journeys. */
export default async function setUp({ provide }: TestProject): Promise<() => void> {
  const servers = await startTrialServers();
  provide('appAddress', servers.app);
  provide('gatewayAddress', servers.gateway);
  provide('storeAddress', servers.store);
  return servers.stop;
}
