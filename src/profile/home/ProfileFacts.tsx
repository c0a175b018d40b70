/*
 * Turns a profile reply into an optional bio and two lists of labelled facts. Each field is first
 * converted to display text, and an empty text makes its row disappear, so the lists need no
 * conditions of their own.
 */
import { observer } from 'mobx-react-lite';
import type { GetHomepageReply } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { languageNames } from '@/ui_kit/languages/languages';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import {
  bloodTypeLabel,
  bodyTypeLabel,
  friendshipPurposeLabel,
  industryLabel,
} from '@/ui_kit/users/profileLabels';
import { joinFacts, personalitySummary } from './factsLine';
import { joinedSinceLabel } from './joinedSinceLabel';
import styles from './ProfileFacts.module.css';

/** The bio and the other profile fields that the user has filled in. */
export const ProfileFacts = observer(function ProfileFacts({ details }: { details: GetHomepageReply }) {
  // The job label may contain slashes with or without spaces around them. The pattern consumes an
  // optional space on both sides, so "A/B" and "A / B" both end up as "A / B", without doubled
  // spaces.
  const { intro, industry, district, hometown, bloodType, language, registerDate } = details;
  return (
    <>
      {intro && (
        <section className={styles.intro}>
          <h2>{t('aboutMe')}</h2>
          <p>
            <ExpandableText text={intro} topics />
          </p>
        </section>
      )}
      <dl className={styles.facts}>
        <Fact name={t('iAm')} value={personalitySummary(details)} />
        <Fact name={t('job')} value={withSpacesAroundSlashes(industryLabel(industry))} />
        <Fact name={t('livesIn')} value={regionName(district)} />
        <Fact name={t('hometown')} value={regionName(hometown)} />
        <Fact name={t('bloodType')} value={bloodTypeLabel(bloodType)} />
        <Fact name={t('languagesSpoken')} value={joinFacts(languageNames(language))} />
        <Fact name={t('joined')} value={joinedSinceLabel(registerDate)} />
      </dl>
      <dl className={styles.facts}>
        <Fact name={t('seeking')} value={joinFacts(details.friendshipPurpose.map(friendshipPurposeLabel))} />
        <Fact name={t('likedBodyTypes')} value={joinFacts(details.likeBodyType.map(bodyTypeLabel))} />
      </dl>
    </>
  );
});

/** The English labels already have these spaces, the Chinese ones don't. */
const withSpacesAroundSlashes = (label: string) => label.replace(/ ?\/ ?/g, ' / ');

/**
 * For an empty value, `&&` returns the empty string itself, for which React renders nothing. A
 * formatter therefore has to return an empty string, not a placeholder, to leave a row out.
 */
const Fact = ({ name, value }: { name: string; value: string }) =>
  value && (
    <div className={styles.fact}>
      <dt>{name}</dt>
      <dd>{value}</dd>
    </div>
  );
