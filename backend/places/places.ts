import type { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { Clock } from '../clock';
import { type Media, pictureWidths } from '../media/media';
import { hasValues } from '../storage/hasValues';
import type { Collection, Store } from '../storage/store';

/** A place that a user has put on the map, such as a bar or a climbing wall. The API calls it a club. */
export interface Place {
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
  /** Changes by the owner that aren't approved yet. Other users still see the old version of the place. */
  changes?: Partial<Place>;
}

const { NORMAL, OFFLINE, UPDATE_AUDITING } = ClubStatus;

export const isOpen = ({ status }: Place) => status === NORMAL || status === UPDATE_AUDITING;

/** A change that a user has suggested for another user's place. */
interface Correction {
  clubId: number;
  by: number;
  changes: Partial<Place>;
}

export class Places {
  readonly all: Collection<Place>;
  /** Corrections under review. A user's newer correction of a place replaces the earlier one. */
  readonly corrections: Collection<Correction>;

  constructor(
    private readonly store: Store,
    private readonly media: Media,
    private readonly now: Clock,
  ) {
    this.all = store.collection('clubs');
    this.corrections = store.collection('corrections');
  }

  get(id: number): Place | undefined {
    return this.all.get(id);
  }

  /**
   * Adds a place. If the owner has already submitted the same place, returns the existing one: the app repeats
   * a request whose response was lost, even hours later. A rejected place can be submitted again.
   */
  create(place: Omit<Place, 'id' | 'at'>): Place {
    // Ignores the status when comparing, because a review may have changed it since.
    const existing = [...this.all.values()].find(
      (known) => known.status !== OFFLINE && hasValues({ ...known, status: place.status }, place),
    );
    if (existing) return existing;
    const id = this.store.nextNumber('club', 201);
    return this.all.put(id, { ...place, id, at: this.now() });
  }

  /** Places that everybody can see. A place stays visible while a change to it is under review. */
  open(): Place[] {
    return [...this.all.values()].filter(isOpen);
  }

  /** The pictures of all places that are on the map or under review. */
  pictures(): ReadonlySet<string | undefined> {
    const places = [...this.all.values()].filter(({ status }) => status !== OFFLINE);
    const changesUnderReview = [...places, ...this.corrections.values()].map(({ changes }) => changes);
    return new Set([...places, ...changesUnderReview].flatMap((version) => [version?.logo, version?.cover]));
  }

  /** The place that is shown below a post. Undefined if the viewer can't see the place. */
  card(id: number, viewer: number) {
    const place = id ? this.all.get(id) : undefined;
    if (!place || !(isOpen(place) || place.owner === viewer)) return undefined;
    const { name, logo, address } = place;
    return {
      clubId: id,
      name,
      logoUrl: this.media.urlOf(logo, viewer, pictureWidths.icon),
      locationAddress: address,
    };
  }
}
