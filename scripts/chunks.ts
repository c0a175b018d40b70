import { fileURLToPath } from 'node:url';

type GetModuleInfo = (id: string) => { importedIds: string[]; dynamicallyImportedIds: string[] } | null;

const src = fileURLToPath(new URL('../src/', import.meta.url));

/** The modules that a phone loads one after the other, from the launch screen to the root screen. */
const steps = {
  launch: 'main.tsx',
  start: 'start/startApp.tsx',
  login: 'account/login/LoginMainPage.tsx',
  root: 'root/RootPage.tsx',
};
const tabs = {
  cityTab: [`${src}city/main/CityTabPage.tsx`],
  postsTab: [`${src}feed/page/CommunityPage.tsx`],
  messagesTab: [`${src}messages/MessagesPage.tsx`],
  meTab: [`${src}me/main/MePage.tsx`],
};

/**
 * Decides which file each module is built into. A few large files need fewer requests at the first start, but
 * they must not contain code that is only needed later. So there is one file for each step of the startup,
 * one for each tab, and one for the pages of each subsystem. Modules that several tabs or several subsystems
 * need have their own file.
 *
 * No module may use a top-level `await` for a module that loads on demand, because their files could need
 * each other and would wait forever.
 */
function placeModules(getModuleInfo: GetModuleInfo): Map<string, string> {
  const chunks = new Map<string, string>();
  /** Places the modules that each entry needs, unless an earlier step already has them. */
  const place = (entries: Record<string, string[]>, shared: string) => {
    const found = new Map<string, string>();
    for (const [name, ids] of Object.entries(entries)) {
      for (const id of importedBy(ids, getModuleInfo)) {
        if (!chunks.has(id)) found.set(id, found.has(id) ? shared : name);
      }
    }
    for (const [id, name] of found) chunks.set(id, name);
  };
  for (const [name, entry] of Object.entries(steps)) place({ [name]: [src + entry] }, name);
  place(tabs, 'tabs');
  place(findPages(getModuleInfo), 'shared');
  return chunks;
}

function importedBy(entries: readonly string[], getModuleInfo: GetModuleInfo): Set<string> {
  const found = new Set(entries);
  // The loop also visits the modules that are added while it runs.
  for (const id of found) for (const next of getModuleInfo(id)?.importedIds ?? []) found.add(next);
  return found;
}

/** Returns the lazy-loaded components of each subsystem. */
function findPages(getModuleInfo: GetModuleInfo): Record<string, string[]> {
  const pages: Record<string, string[]> = {};
  const found = new Set([`${src}main.tsx`]);
  for (const id of found) {
    const { importedIds = [], dynamicallyImportedIds = [] } = getModuleInfo(id) ?? {};
    for (const next of importedIds) found.add(next);
    for (const next of dynamicallyImportedIds) {
      if (found.has(next) || !next.startsWith(src) || !next.endsWith('.tsx')) continue;
      found.add(next);
      const [subsystem] = next.slice(src.length).split('/');
      pages[subsystem!] = [...(pages[subsystem!] ?? []), next];
    }
  }
  return pages;
}

/** Returns the bundler's callback that assigns each module to a file. */
export function nameChunks(): (id: string, context: { getModuleInfo: GetModuleInfo }) => string | null {
  let chunks: Map<string, string> | undefined;
  return (id, context) => {
    chunks ??= placeModules((other) => context.getModuleInfo(other));
    return chunks.get(id) ?? null;
  };
}
