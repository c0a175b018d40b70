/*
 * Turns the coded profile values of the user schema into text to show. The numeric enums each have
 * a table of text keys, which labelsOf wraps in a function that looks up the key and translates
 * it. Personality types and zodiac signs take their own paths, because the first are shown by enum
 * name and the second arrive as strings.
 */
import {
  BloodType,
  BodyType,
  FriendshipPurpose,
  Industry,
  Mbti,
  Relationship,
} from '@/api/schema/gen/user/v1/user_pb';
import { type TextKey, t } from '@/app/texts/texts';

/**
 * Partial lets a table omit values such as the unset one, so a lookup can yield undefined and
 * callers must handle that.
 */
type Labels<Value extends number> = Partial<Record<Value, TextKey>>;

const bodyTypes: Labels<BodyType> = {
  [BodyType.Thin]: 'bodySlim',
  [BodyType.AverageBuild]: 'bodyAverage',
  [BodyType.LeanMuscular]: 'bodyAthletic',
  [BodyType.Muscle]: 'bodyMuscular',
  [BodyType.StockyMuscular]: 'bodyStocky',
  [BodyType.Fat]: 'bodyCurvy',
};

const purposes: Labels<FriendshipPurpose> = {
  [FriendshipPurpose.ChatPartner]: 'lookingForChat',
  [FriendshipPurpose.Friends]: 'lookingForFriends',
  [FriendshipPurpose.Lover]: 'lookingForLover',
  [FriendshipPurpose.WorkoutBuddy]: 'lookingForWorkout',
  [FriendshipPurpose.GameMate]: 'lookingForGaming',
  [FriendshipPurpose.Dating]: 'lookingForDates',
  [FriendshipPurpose.Others]: 'others',
};

const industries: Labels<Industry> = {
  [Industry.Internet_IT_Telecom]: 'jobInternet',
  [Industry.Finance]: 'jobFinance',
  [Industry.Real_Estate_Construction_Engineering]: 'jobRealEstate',
  [Industry.Education_Training_Consulting_Research]: 'jobEducation',
  [Industry.Entertainment_Culture]: 'jobEntertainment',
  [Industry.Tourism_Hotel_Catering]: 'jobTravel',
  [Industry.Media_Advertising]: 'jobMedia',
  [Industry.Medical_Health_SocialServices]: 'jobMedical',
  [Industry.Government_Organization]: 'jobGovernment',
  [Industry.Beauty_Hairdressing_Wellness]: 'jobBeauty',
  [Industry.Trade_Retail]: 'jobTrade',
  [Industry.Industrial_Mining_Energy_Environmental]: 'jobIndustry',
  [Industry.Agriculture_Forestry_Fishing]: 'jobFarming',
  [Industry.Student]: 'jobStudent',
};

const bloodTypes: Labels<BloodType> = {
  [BloodType.AType]: 'bloodA',
  [BloodType.BType]: 'bloodB',
  [BloodType.ABType]: 'bloodAb',
  [BloodType.OType]: 'bloodO',
  [BloodType.PType]: 'bloodP',
  [BloodType.RHType]: 'bloodRh',
  [BloodType.MNSSUType]: 'bloodMnssu',
  [BloodType.Other]: 'others',
};

const relationships: Labels<Relationship> = {
  [Relationship.SINGLE]: 'relationshipSingle',
  [Relationship.IN_DATING]: 'relationshipDating',
  [Relationship.IN_LOVE]: 'relationshipTaken',
  [Relationship.OPEN]: 'relationshipOpen',
};

/** The keys are the Chinese names that the server uses. */
const zodiacSigns: Record<string, TextKey> = {
  摩羯座: 'zodiacCapricorn',
  水瓶座: 'zodiacAquarius',
  双鱼座: 'zodiacPisces',
  白羊座: 'zodiacAries',
  金牛座: 'zodiacTaurus',
  双子座: 'zodiacGemini',
  巨蟹座: 'zodiacCancer',
  狮子座: 'zodiacLeo',
  处女座: 'zodiacVirgo',
  天秤座: 'zodiacLibra',
  天蝎座: 'zodiacScorpio',
  射手座: 'zodiacSagittarius',
};

/** Returns a function that labels a value. Unset and unknown values get an empty label. */
const labelsOf =
  <Value extends number>(labels: Labels<Value>) =>
  (value: Value): string => {
    const key = labels[value];
    // The translation happens on each call, not when the table is built, so a label isn't fixed at
    // the moment this module loads.
    return key ? t(key) : '';
  };

export const bodyTypeLabel = labelsOf(bodyTypes);
export const friendshipPurposeLabel = labelsOf(purposes);
export const industryLabel = labelsOf(industries);
export const bloodTypeLabel = labelsOf(bloodTypes);
export const relationshipLabel = labelsOf(relationships);

/**
 * A numeric enum also maps numbers back to member names, so the name itself serves as the label,
 * untranslated. A number without a member gives undefined, which becomes an empty string.
 */
export const mbtiLabel = (mbti: Mbti): string => (mbti === Mbti.UNKNOWN ? '' : (Mbti[mbti] ?? ''));

export function zodiacLabel(sign: string): string {
  // A plain object inherits members, so a sign such as "constructor" would otherwise find a
  // function and pass it to t. Unlike the enum labels, an unknown sign is returned as it came.
  const key = Object.hasOwn(zodiacSigns, sign) ? zodiacSigns[sign] : undefined;
  return key ? t(key) : sign;
}
