/*
 * Changes Vite's preload helper so that its exported function first waits for `fetchCode` with the
 * URLs of the needed files, and then calls the helper's own function, renamed to `load`, with the
 * same arguments.
 */
import type { Plugin } from 'vite';

const HELPER = 'export const __vitePreload =';

/** Makes the app load code on demand with `fetchCode`, together with all files that the code needs. */
export function fetchedImports(): Plugin {
  return {
    name: 'fetched-imports',
    apply: 'build',
    // Lists the requested file along with its dependencies, once each, so that it's fetched too.
    config: () => ({
      build: { modulePreload: { resolveDependencies: (file, others) => [...new Set([file, ...others])] } },
    }),
    transform: {
      filter: { id: /vite\/preload-helper\.js$/ },
      handler(code) {
        if (!code.includes(HELPER))
          throw new Error('Vite no longer loads code in the way that this plugin expects');
        return {
          code: `import { fetchCode } from '@/device/fetchCode';
            ${code.replace(HELPER, 'const load =')};
            export const __vitePreload = async (...how) => {
              await fetchCode((how[1] ?? []).map(assetsURL));
              return load(...how);
            };`,
          map: null,
        };
      },
    },
  };
}
