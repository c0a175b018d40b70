import type { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { Clock } from '../clock';
import type { Media } from '../media/media';
import { hasValues } from '../storage/hasValues';
import type { Collection, Store } from '../storage/store';

/** A place that somebody put on the map: a bar, a spa, a climbing wall. */
export interface Club {
  id: number;
  owner: number;
  at: number;
  name: string;
  description: string;
  logo: string;
  cover: string;
  phone: string;
  wechat: string;
  contacts: { type: string; id: string }[];
  address: string;
  lat: number;
  lng: number;
  adminCode: string;
  category: PlaceCategory;
  status: ClubStatus;
  /** What the owner changed and nobody has approved yet; others see the place as it was. */
  changes?: Partial<Club>;
}

const { FIRST_APPLY, NORMAL, OFFLINE, UPDATE_AUDITING } = ClubStatus;

export const isOpen = ({ status }: Club) => status === NORMAL || status === UPDATE_AUDITING;

/** What somebody else than its owner knows better about a place. */
interface Correction {
  clubId: number;
  by: number;
  changes: Partial<Club>;
}

export class Clubs {
  readonly all: Collection<Club>;
  /** Each waits for its review; the newest of a person about a place counts. */
  readonly corrections: Collection<Correction>;

  constructor(
    private readonly store: Store,
    private readonly media: Media,
    private readonly now: Clock,
  ) {
    this.all = store.collection('clubs');
    this.corrections = store.collection('corrections');
  }

  get(id: number): Club | undefined {
    return this.all.get(id);
  }

  /** Adds a place, or gives the one that its owner has told of in the same words and that still waits for a look. */
  create(club: Omit<Club, 'id' | 'at'>): Club {
    const again = [...this.all.values()].find(
      (known) => known.status === FIRST_APPLY && hasValues(known, club),
    );
    if (again) return again;
    const id = this.store.nextNumber('club', 201);
    return this.all.put(id, { ...club, id, at: this.now() });
  }

  /** Places that everybody may find; one under its second review stays on the map. */
  open(): Club[] {
    return [...this.all.values()].filter(isOpen);
  }

  /** Of all places that are on the map or may soon be there. */
  pictures(): ReadonlySet<string | undefined> {
    const places = [...this.all.values()].filter(({ status }) => status !== OFFLINE);
    const corrections = [...this.corrections.values()];
    const versions = [...places, ...[...places, ...corrections].map(({ changes }) => changes)];
    return new Set(versions.flatMap((version) => [version?.logo, version?.cover]));
  }

  /** The few words about a place that stand under a post. Any post can name any place, also one that nobody may find. */
  card(id: number, viewer: number) {
    const club = id ? this.all.get(id) : undefined;
    if (!club || !(isOpen(club) || club.owner === viewer)) return undefined;
    const { name, logo, address } = club;
    return { clubId: id, name, logoUrl: this.media.address(logo, viewer, 150), locationAddress: address };
  }
}
