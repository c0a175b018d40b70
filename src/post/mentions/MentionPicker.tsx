/*
 * Shows a searchable list of people and closes with the one that is tapped.
 * `MentionPickerController` holds the search text and supplies the users, and this component
 * observes it, so typing changes the heading, the list and the placeholder together.
 */
import { observer } from 'mobx-react-lite';
import type { UserMeta } from '@/api/schema/gen/sns/v1/sns_pb';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Icon } from '@/ui_kit/images/Icon';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PersonRow } from '@/ui_kit/users/PersonRow';
import styles from './MentionPicker.module.css';
import { MentionPickerController } from './MentionPickerController';

/** The sheet in which somebody is chosen to be mentioned. */
export const MentionPicker = observer(function MentionPicker() {
  const picker = usePageController(({ cache }) => new MentionPickerController(cache));
  const close = useClose<UserMeta>();
  // Compares the raw text, so a single space already counts as a search.
  const searching = picker.searchText !== '';
  // The pick is handed to the controller before the sheet closes, and the whole `UserMeta` is the
  // result that `close` passes on, not just the id.
  const pick = (user: UserMeta) => {
    picker.rememberPick(user);
    close(user);
  };
  // During a search the heading disappears and `loads` is off. If nobody is listed, the
  // placeholder has a text of its own only during a search.
  return (
    <div className={styles.picker} data-testid="mention_picker">
      <div className={styles.handle}>
        <Icon name="assets/images/amap_arrow_down.svg" width={39} height={11} />
      </div>
      <SearchField
        value={picker.searchText}
        onChange={(text) => picker.search(text)}
        hint={t('searchUsers')}
      />
      {!searching && <h2 className={styles.title}>{t('mentionSomeone')}</h2>}
      <RefreshListView list={picker.list} refreshes={false} loads={!searching} lowFooter>
        {picker.nobody && <EmptyPlaceholder text={searching ? t('userNotFound') : undefined} />}
        {picker.users.map((user) => (
          <PersonRow key={user.userId} person={user} size={40} height={60} onClick={() => pick(user)} />
        ))}
      </RefreshListView>
    </div>
  );
});
