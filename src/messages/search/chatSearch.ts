import type { Services } from '@/app/services';
import type { MessageSearchHit } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';
import { isWithPerson } from '@/im/service/systemChannels';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';

export type ChatSearch = DebouncedSearch<string, readonly MessageSearchHit[]>;

/** Messages on the phone are found quickly, so this delay is shorter than the one before a request. */
const DEBOUNCE_MS = 200;

/** Creates a search for a keyword in the messages and group names on the phone. */
export function createChatSearch(services: Services): ChatSearch {
  const im = imOf(services);

  /** Loads the names in the background, so that the search results appear immediately. */
  const loadNames = (hits: readonly MessageSearchHit[]) => {
    const people = hits.map(({ channel }) => channel).filter(isWithPerson);
    im.users.load(people.map(({ channelId }) => channelId)).catch(services.reportError);
  };

  return new DebouncedSearch(async (keyword, showFirst) => {
    if (!(await im.untilStoreOpen())) return undefined;
    const onFirstHits = (firstHits: readonly MessageSearchHit[]) => {
      // An empty list would tell the user that there are no results, so show nothing yet.
      if (firstHits.length === 0) return;
      loadNames(firstHits);
      showFirst(firstHits);
    };
    const hits = await im.messages.search(keyword, onFirstHits).catch(services.reportError);
    if (!hits) return undefined;
    loadNames(hits);
    return hits;
  }, DEBOUNCE_MS);
}
