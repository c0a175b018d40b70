import type { Plugin } from 'vite';

const HELPER = 'export const __vitePreload =';

/** What loads on demand comes through `fetchCode`, with all that it needs. */
export function fetchedImports(): Plugin {
  /** Of a file that only brings styles nothing else is left. */
  let styles: readonly string[] = [];
  return {
    name: 'fetched-imports',
    apply: 'build',
    config: () => ({
      build: {
        modulePreload: {
          resolveDependencies: (file, others) =>
            styles.includes(file) ? others : [...new Set([file, ...others])],
        },
      },
    }),
    transform: {
      filter: { id: /vite\/preload-helper\.js$/ },
      handler(code) {
        if (!code.includes(HELPER)) throw new Error('Vite loads code in another way now');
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
    generateBundle: {
      order: 'pre',
      handler(_, bundle) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
        const isStyle = (id: string) => id.endsWith('.css');
        styles = chunks.filter(({ moduleIds }) => moduleIds.every(isStyle)).map(({ fileName }) => fileName);
      },
    },
  };
}
