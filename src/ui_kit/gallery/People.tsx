/*
 * Shows how people are presented: avatars, names with badges, and complete rows. The samples vary
 * one component's props, such as a missing avatar or a name that is too long, so that the variants
 * can be compared. All rows use the same person, `someone`, and differ only in their props and
 * contents.
 */
import { AppButton } from '../buttons/AppButton';
import { UserAvatar } from '../images/UserAvatar';
import { PersonFact, PersonRow } from '../users/PersonRow';
import { UserNameText } from '../users/UserNameText';
import { VipBadge } from '../users/VipBadge';
import styles from './gallery.module.css';
import { Section } from './Section';

/**
 * Reads `someone`, which is declared further down. That works because the function runs only when
 * React renders it, after the whole module has been evaluated; using `someone` at the top level up
 * here would throw.
 */
export function People() {
  return (
    <>
      <Section title="Avatars">
        <div className={styles.row}>
          <UserAvatar avatar="" size={48} verifiedBadgeHeight={14} />
          <UserAvatar avatar="convo_avatar_cs" size={48} />
          <UserAvatar avatar="convo_avatar_like" size={48} />
          <UserAvatar avatar="unknown" size={48} />
        </div>
      </Section>
      <Section title="Names and badges">
        <div className={styles.row}>
          <UserNameText name="浩然" badgeHeight={13} verified />
          <UserNameText name="Kevin" badgeHeight={13} vipLevel={3} verified />
          <UserNameText name="A name too long for its line" badgeHeight={13} vipLevel={8} maxWidth={120} />
        </div>
        <div className={styles.row}>
          {[1, 2, 3, 4, 5, 6, 7, 8, 9].map((level) => (
            <VipBadge key={level} height={14} level={level} />
          ))}
        </div>
      </Section>
      <Section title="Rows">
        <PersonRow person={{ ...someone, isOnline: true }} corner="0.3km" isNew>
          <PersonFact>27/178cm/68kg</PersonFact>
          <PersonFact>12 min ago</PersonFact>
        </PersonRow>
        <PersonRow
          person={someone}
          end={
            <AppButton kind="secondary" width={70} height={26}>
              Follow
            </AppButton>
          }
          isLocked
        >
          <PersonFact>27/178cm/68kg</PersonFact>
        </PersonRow>
        <PersonRow
          person={someone}
          isSmall
          end={
            <AppButton kind="secondary" width={70} height={26}>
              Follow
            </AppButton>
          }
        >
          <PersonFact>Yesterday 23:15</PersonFact>
        </PersonRow>
      </Section>
    </>
  );
}

/**
 * The base for the rows. The first row spreads it into a new object to add `isOnline`, so the
 * other two rows don't get that field.
 */
const someone = { userId: 0, nickname: 'Kevin', avatar: '', vipLevel: 2, isVerified: true };
