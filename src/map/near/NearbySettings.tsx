/*
 * Provides the filter panel for lists of nearby people and the button that toggles it. Neither
 * keeps the open state: the owner passes `isOpen` and changes it in the callbacks. The panel reads
 * the current choices from the filter and calls the filter's methods to change them.
 */
import { observer } from 'mobx-react-lite';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { NearbyFilter } from '@/map/NearbyFilter';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './NearbySettings.module.css';

interface NearbySettingsProps {
  isOpen: boolean;
  onClose: () => void;
  filter: NearbyFilter;
  /** Whether the user can switch between a list and a grid. */
  hasLayouts?: boolean;
  className?: string;
}

/**
 * A panel that slides down over a list of people nearby, to filter it and to switch between list and grid.
 */
export const NearbySettings = observer(function NearbySettings(props: NearbySettingsProps) {
  const { isOpen, onClose, filter, hasLayouts = true, className = '' } = props;
  // Two different things are called `isOpen`: the prop says whether the panel is visible, and the
  // filter's field says whether filtering is on. Hence the new name.
  const { isOpen: isFiltered, isList } = filter.current;
  // Returns a click handler that closes the panel before it makes the change, so the panel isn't
  // left open over the filter page or the new layout.
  const choose = (change: () => unknown) => () => {
    onClose();
    change();
  };
  // The back action closes the panel only while it is open. When it is closed, no handler is
  // passed. The panel stays mounted even then, and `inert` keeps its buttons out of reach of taps
  // and the keyboard.
  useBackHandler(isOpen ? onClose : undefined);
  return (
    <div className={`${styles.veil} ${className}`} data-open={isOpen} inert={!isOpen}>
      <button type="button" className={styles.barrier} aria-label={t('cancel')} onClick={onClose} />
      <div className={styles.panel}>
        <Pressable className={styles.row} press="row" onClick={choose(filter.openFilterPage)}>
          <Icon name="assets/images/home_pop_filter_40.svg" width={40} />
          {t('filters')}
          <span className={styles.state}>{t(isFiltered ? 'on' : 'off')}</span>
          <Icon name="assets/images/arrow_right_10.svg" width={10} color="var(--secondary)" />
        </Pressable>
        <Pressable
          className={styles.row}
          press="row"
          disabled={!hasLayouts}
          onClick={choose(filter.switchLayout)}
        >
          <Icon name={`assets/images/home_pop_${isList ? 'grid' : 'list'}_40.svg`} width={40} />
          {t(isList ? 'gridView' : 'listView')}
        </Pressable>
      </div>
    </div>
  );
});

export const NearbySettingsButton = observer(function NearbySettingsButton(props: {
  isOpen: boolean;
  isFiltered: boolean;
  onClick: () => void;
  className?: string;
  inert?: boolean;
}) {
  // The remaining props, `onClick`, `className` and `inert`, go to `Pressable` unchanged.
  const { isOpen, isFiltered, ...button } = props;
  return (
    <Pressable {...button} label={t('filters')} aria-expanded={isOpen}>
      <Icon
        name={`assets/svgs/button_${isFiltered ? 'filter' : 'pure'}_func_44.svg`}
        width={44}
        color={isFiltered ? 'var(--primary)' : 'var(--text)'}
      />
    </Pressable>
  );
});
