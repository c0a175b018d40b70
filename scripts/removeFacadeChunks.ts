import type { Plugin } from 'vite';

const FACADE = /^export\{([^}]+)\}from"\.\/([^"]+)";\s*$/;

/**
 * If a module that loads on demand shares its file with other modules, the bundler adds a small extra file
 * that only re-exports the module. This plugin removes such extra files, and makes the app load the shared
 * files directly.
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
              // Also replaces the file's name in the lists of files to preload.
              .replaceAll(`"${facade.fileName}"`, `"${facade.fileName.replace(name, target)}"`);
          }
          delete bundle[facade.fileName];
        }
      },
    },
  };
}
