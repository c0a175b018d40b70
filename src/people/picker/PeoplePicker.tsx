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
  /** Above those whom nobody has searched for. */
  title?: string;
  children: (user: Person) => ReactNode;
  testId: string;
}

/** The sheet in which somebody is looked for, among those who are likely or by name. */
export const PeoplePicker = observer(function PeoplePicker(props: PeoplePickerProps) {
  const { picker, title, children, testId } = props;
  const searching = picker.query !== '';
  return (
    <div className={styles.picker} data-testid={testId}>
      <SheetHandle />
      <SearchField
        value={picker.searchText}
        onChange={(text) => picker.search(text)}
        hint={t('searchUsers')}
      />
      {!searching && title && <h2 className={styles.title}>{title}</h2>}
      {/* Whoever scrolled among others sees the best finds first. */}
      <RefreshListView key={picker.keyword} list={picker.list} refreshes={false} lowFooter>
        {picker.hasNoResults && <EmptyPlaceholder text={searching ? t('userNotFound') : undefined} />}
        {picker.users.map(children)}
      </RefreshListView>
    </div>
  );
});
