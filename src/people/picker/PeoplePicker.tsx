import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { SheetHandle } from '@/ui_kit/dialogs/SheetHandle';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import type { Person } from '../Person';
import styles from './PeoplePicker.module.css';
import type { PeoplePickerController } from './PeoplePickerController';

interface PeoplePickerProps {
  picker: PeoplePickerController;
  /** Shown above the list while the search field is empty. */
  title?: string;
  children: (user: Person) => ReactNode;
  testId: string;
}

/** The content of a sheet in which the user picks a person from a list or searches for one by name. */
export const PeoplePicker = observer(function PeoplePicker(props: PeoplePickerProps) {
  const { picker, title, children, testId } = props;
  const isSearching = picker.query !== '';
  return (
    <div className={styles.picker} data-testid={testId}>
      <SheetHandle />
      <SearchField
        value={picker.searchText}
        onChange={(text) => picker.search(text)}
        hint={t('searchUsers')}
      />
      {!isSearching && title && <h2 className={styles.title}>{title}</h2>}
      {/* The key scrolls the list back to the top for each new search result. */}
      <RefreshListView key={picker.shownQuery} list={picker.list} canRefresh={false} hasCompactFooter>
        {picker.hasNoResults && (
          <EmptyPlaceholder text={t(isSearching ? 'userNotFound' : 'noFriendsToPick')} />
        )}
        {picker.shownPeople.map(children)}
      </RefreshListView>
    </div>
  );
});
