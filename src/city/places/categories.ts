import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { SearchPlaceCategory } from '@/api/schema/gen/search/v1/search_pb';
import type { TextKey } from '@/app/texts/texts';

/** The categories of places, in the order in which the form shows them. */
export const categoryLabels = new Map<PlaceCategory, TextKey>([
  [PlaceCategory.BAR, 'placeTypeBar'],
  [PlaceCategory.BATH, 'placeTypeBath'],
  [PlaceCategory.LODGING, 'placeTypeTravel'],
  [PlaceCategory.LEISURE, 'placeTypeLeisure'],
  [PlaceCategory.HEALTH, 'placeTypeWellness'],
  [PlaceCategory.OUTDOOR, 'placeTypeOutdoors'],
  [PlaceCategory.CULTURE, 'placeTypeCulture'],
  [PlaceCategory.OTHER, 'others'],
]);

/**
 * The categories of the place search. They are more detailed than `categoryLabels`, and have different codes.
 */
export const searchCategoryLabels: Record<SearchPlaceCategory, TextKey> = {
  [SearchPlaceCategory.PLACE_CATEGORY_UNSPECIFIED]: 'others',
  [SearchPlaceCategory.PLACE_CATEGORY_BAR]: 'placeTypeBar',
  [SearchPlaceCategory.PLACE_CATEGORY_BATH]: 'placeTypeBath',
  [SearchPlaceCategory.PLACE_CATEGORY_CHESS]: 'placeTypeLeisure',
  [SearchPlaceCategory.PLACE_CATEGORY_DINING]: 'others',
  [SearchPlaceCategory.PLACE_CATEGORY_LODGING]: 'placeTypeTravel',
  [SearchPlaceCategory.PLACE_CATEGORY_TEAHOUSE]: 'placeTypeCulture',
  [SearchPlaceCategory.PLACE_CATEGORY_LEISURE]: 'placeTypeLeisure',
  [SearchPlaceCategory.PLACE_CATEGORY_SPA]: 'placeTypeWellness',
  [SearchPlaceCategory.PLACE_CATEGORY_HAIR_REMOVAL]: 'placeTypeWellness',
  [SearchPlaceCategory.PLACE_CATEGORY_OUTDOOR]: 'placeTypeOutdoors',
};
