import type { Services } from '@/app/services';
import type { KeyOf } from '@/app/stores/storedKeys';
import { networkKinds } from '@/device/connectivity';
import { serverNow } from '@/device/serverClock';
import { openSocket } from '@/device/socket';
import { type ImPorts, systemClock } from '@/im/client/ports';

/** Gives the IM client access to the phone's network, clock and storage. */
export function phonePorts({ store }: Services): ImPorts {
  return {
    openSocket,
    networkKinds,
    clock: { ...systemClock, now: serverNow },
    random: Math.random,
    randomBytes: (length) => crypto.getRandomValues(new Uint8Array(length)),
    preferences: {
      get: async (key) => store.getString(key as KeyOf<'string'>) || undefined,
      readJson: (key, missing) => store.readJson(key as KeyOf<'string'>, missing),
      set: (key, value) => store.setString(key as KeyOf<'string'>, value),
    },
    log: console,
  };
}
