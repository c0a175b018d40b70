import type { Plugin } from 'vite';

const FACADE = /^export\{([^}]+)\}from"\.\/([^"]+)";\s*$/;

/**
 * For each module that loads on demand but lies in a file with others, the bundler writes a file that only exports it
 * again. Here whoever loads it asks the larger file himself.
 */
export function removeFacadeChunks(): Plugin {
  return {
    name: 'without-facades',
    apply: 'build',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const files = Object.values(bundle).filter((file) => file.type === 'chunk');
        for (const facade of files) {
          const [, exported, target] = (!facade.isEntry && FACADE.exec(facade.code)) || [];
          if (!exported || !target) continue;
          const names = exported.split(',').map((one) => one.split(' as '));
          const module = names.map(([name, outside = name]) => `${outside}:e.${name}`).join();
          const name = facade.fileName.split('/').pop()!;
          for (const file of files) {
            file.code = file.code
              .replaceAll(`import(\`./${name}\`)`, `import(\`./${target}\`).then(e=>({${module}}))`)
              // What the page needs besides is loaded with it: the browser has this one in its list already.
              .replaceAll(`"${facade.fileName}"`, `"${facade.fileName.replace(name, target)}"`);
          }
          delete bundle[facade.fileName];
        }
      },
    },
  };
}
