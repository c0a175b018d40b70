/*
 * Draws one found person as a row that opens their user page. It receives only the ID and reads
 * the details from the shared people store, not from the search result.
 */
import { observer } from 'mobx-react-lite';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import styles from './Found.module.css';

export const FoundPerson = observer(function FoundPerson({ userId }: { userId: number }) {
  const person = usePeople().get(userId);
  // An alias replaces the nickname here, while `FoundChat` shows both: nickname 小山 with alias 山 is
  // just "山" in this row. `person` also stays whole, because `bodyAndRole` needs it.
  const { avatar, alias, nickname, vipLevel, isVerified, distance } = person;
  return (
    <Pressable
      className={styles.row}
      press="row"
      onClick={() => void openUserPage({ userId, distance })}
      data-testid="found_person"
    >
      <UserAvatar avatar={avatar} userId={userId} size={48} />
      <span className={styles.words}>
        <span className={styles.top}>
          <UserNameText
            className={styles.name}
            name={alias || nickname}
            userId={userId}
            vipLevel={vipLevel}
            verified={isVerified}
            badgeHeight={14}
            maxWidth={180}
          />
          <small className={styles.distance}>{distance}</small>
        </span>
        <span className={styles.line}>{bodyAndRole(person, ' - ')}</span>
      </span>
    </Pressable>
  );
});
