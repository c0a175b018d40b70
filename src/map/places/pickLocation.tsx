/*
 * Shows a bottom sheet with a search field and a list of places, and hands the choice back through
 * the promise of `pickLocation`. The component holds no state itself: edits, submits and
 * selections go to the `LocationPickerController`, whose fields it reads when it renders. Until
 * the controller has a position, the list is told that the phone is still locating.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { LocationPickerController } from './LocationPickerController';
import type { PickedLocation } from './PickedLocation';
import { PlaceList, PlaceRow } from './PlaceList';
import styles from './pickLocation.module.css';

/** Lets the author choose the place name that a post shows. Resolves to undefined if they close the sheet. */
export const pickLocation = () => showRoundedBottomSheet<PickedLocation>(<LocationPicker />);

const LocationPicker = observer(function LocationPicker() {
  const close = useClose<PickedLocation>();
  // The controller gets `close`, so that it can end the sheet with a result.
  const picker = usePageController(
    (services, signal) => new LocationPickerController(services, signal, close),
  );
  // The rows for hiding the location and for the city need a `position`. The city's row also needs
  // a `city`.
  const { search, text, position, city } = picker;
  // This runs even if `city` is empty. The label is only for display: a click on the row passes
  // the raw `city` to `select`.
  const cityLabel = regionName(city);
  return (
    <div className={styles.picker} data-testid="location_picker">
      <SheetHandle />
      <SearchField
        value={text}
        onChange={(next) => picker.changeText(next)}
        onSubmit={() => picker.submit()}
        hint={t('searchMap')}
        maxLength={30}
      />
      <PlaceList
        search={search}
        isLocating={!position}
        onSelect={({ name }) => picker.select(name || t('places'))}
        onRetry={() => picker.submit()}
      >
        {position && (
          <>
            <PlaceRow name={t('hideLocation')} onClick={picker.hideLocation} />
            {city && <PlaceRow name={cityLabel} address={cityLabel} onClick={() => picker.select(city)} />}
          </>
        )}
      </PlaceList>
    </div>
  );
});
