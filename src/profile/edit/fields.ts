/*
 * Describes the rows of the profile editor as three lists of `Field` objects, one for each titled
 * block. A field pairs a function that formats the current value with one that opens a picker or
 * page and turns the result into `ProfileChanges`. The caller applies the resolved changes, and
 * undefined means that there is nothing to apply. The languages field differs: it reports to the
 * controller while its page is open. Builder functions cover the kinds of field that occur
 * repeatedly, and they share `changeOf` to tell a canceled picker from a chosen value.
 */
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import {
  BloodType,
  BodyType,
  FriendshipPurpose,
  type GetInfoReply,
  Industry,
  Relationship,
  UserRole,
} from '@/api/schema/gen/user/v1/user_pb';
import { parseDate } from '@/app/dates';
import { openScreen } from '@/app/navigation/openScreen';
import type { ProfileChanges } from '@/app/sync/mutations';
import { type TextKey, t, texts } from '@/app/texts/texts';
import { calendarDay } from '@/app/timeLabels';
import { regionName } from '@/regions/regionName';
import { languageNames } from '@/ui_kit/languages/languages';
import {
  bloodTypeLabel,
  bodyTypeLabel,
  friendshipPurposeLabel,
  industryLabel,
  mbtiLabel,
  relationshipLabel,
} from '@/ui_kit/users/profileLabels';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';
import type { ProfileEditController } from './ProfileEditController';
import type { ChoicePageOptions } from './pickers/ChoicePage';
import type { LanguagesPageOptions } from './pickers/LanguagesPage';
import { pickBirthday } from './pickers/pickBirthday';
import { pickBodyTypes } from './pickers/pickBodyTypes';
import { pickFromWheel } from './pickers/pickFromWheel';
import { pickMbti } from './pickers/pickMbti';
import type { RegionPageOptions } from './pickers/RegionPage';
import { allCountries } from './pickers/regions';

/** A row of the profile editor. */
export interface Field {
  /** The label's translation key, or a label that is the same in all languages. */
  label: TextKey | { text: string };
  /** Returns the value as text, or an empty string if the user hasn't set it. */
  value: (profile: GetInfoReply) => string;
  /** Lets the user edit the field. Resolves to undefined if they cancel. */
  edit: (profile: GetInfoReply, editor: ProfileEditController) => Promise<ProfileChanges | undefined>;
}

/**
 * Drops empty labels first, so that a value without a label leaves no double space: 'A', '' and
 * 'B' become 'A B'.
 */
const joinLabels = (labels: string[]) => labels.filter(Boolean).join(' ');

/**
 * In Chinese, the stored string is shown as it is. An empty birthday is also returned early, so
 * `parseDate` isn't called with an empty string.
 */
const birthdayLabel = (birthday: string) =>
  texts.language === 'zh' || !birthday ? birthday : calendarDay(parseDate(birthday));

/** Returns the change to save, or undefined if the user has canceled the picker. */
const changeOf = <Name extends keyof ProfileChanges>(
  name: Name,
  picked: GetInfoReply[Name] | undefined,
): ProfileChanges | undefined => (picked === undefined ? undefined : { [name]: picked });

/**
 * Both text pages take the current text in their options and close with the new one.
 */
type TextPage = React.ComponentType<{ options: { text: string } }>;

/** Opens a page to edit the nickname or bio, unless the account is banned from editing. */
function editText(name: 'nickname' | 'intro', loadPage: () => Promise<{ default: TextPage }>): Field['edit'] {
  return async (profile, editor) => {
    // Asked before the page opens, so that nobody types a text that they may not save.
    if (!(await editor.checkEditAllowed())) return undefined;
    // Undefined means that the page was closed without a result. An empty string is different:
    // `changeOf` turns it into a change, which is how a bio gets deleted.
    const text = await openScreen<{ text: string }, string>(loadPage, { text: profile[name] });
    return changeOf(name, text);
  };
}

/** Returns the values of an enum in their order. The first one always means that the field isn't set. */
const valuesOf = <Value extends number>(enumType: Record<string, Value | string>): Value[] =>
  Object.values(enumType).filter((value) => typeof value === 'number');

interface EnumFieldOptions<Name extends keyof ProfileChanges, Value> {
  name: Name;
  label: TextKey;
  /** The title of the picker, if it differs from the label. */
  wheelTitle?: TextKey;
  /**
   * The value for "not set" has to come first, because `enumField` moves the first entry to the
   * end.
   */
  values: readonly Value[];
  /**
   * Should return an empty string for the value that means "not set". The row then stays empty,
   * and the picker shows its own text instead.
   */
  labelOf: (value: Value) => string;
}

/** A field whose value the user selects in a picker. */
function enumField<Name extends 'role' | 'relationship' | 'bodyType' | 'bloodType'>(
  options: EnumFieldOptions<Name, GetInfoReply[Name]>,
): Field {
  const { name, label, wheelTitle = label, values, labelOf } = options;
  // Moves the first value to the end of the picker: [0, 1, 2, 3] becomes [1, 2, 3, 0].
  const notSetLast = [...values.slice(1), ...values.slice(0, 1)];
  return {
    label,
    value: (profile) => labelOf(profile[name]),
    edit: async (profile) => {
      const picked = await pickFromWheel({
        title: t(wheelTitle),
        values: notSetLast,
        value: profile[name],
        // An empty label is fine in the row, but in the picker it would be an entry without text.
        labelOf: (value) => labelOf(value) || t('leaveUnset'),
      });
      // The entry for "not set" is a number and not undefined, so choosing it counts as a change
      // and clears the field.
      return changeOf(name, picked);
    },
  };
}

/**
 * `min` and `max` can both be selected.
 */
interface MeasurementOptions {
  name: 'height' | 'weight';
  min: number;
  max: number;
  unit: 'cm' | 'kg';
}

/** A number that the user selects in a picker. */
function measurementField({ name, min, max, unit }: MeasurementOptions): Field {
  return {
    label: name,
    // Zero means that the user hasn't set the measurement, so it must not appear as a number.
    value: (profile) => (profile[name] === 0 ? '' : String(profile[name])),
    edit: async (profile) => {
      // The `+ 1` includes the upper limit: 120 to 220 gives 101 values. An unset measurement is
      // 0, which is below both minimums in use and therefore matches no entry.
      const picked = await pickFromWheel({
        title: t(name),
        values: Array.from({ length: max - min + 1 }, (_, index) => min + index),
        value: profile[name],
        labelOf: (value) => `${value} ${unit}`,
      });
      return changeOf(name, picked);
    },
  };
}

/**
 * Opens the page immediately, and loads the list of countries afterwards. Otherwise, a double tap could open
 * two pages.
 */
function pickRegion(title: string): Promise<Area | undefined> {
  const options: RegionPageOptions = { title, areas: [], isWorld: true };
  const load = async () => {
    // Fills in the same object that `openScreen` receives, so it must be changed in place and not
    // replaced. The list is awaited before the page is imported, so `areas` is complete by the
    // time the page can render.
    options.areas = await allCountries();
    return import('./pickers/RegionPage');
  };
  return openScreen<RegionPageOptions, Area>(load, options);
}

const pickFromList = (options: ChoicePageOptions) =>
  openScreen<ChoicePageOptions, number[]>(() => import('./pickers/ChoicePage'), options);

/**
 * Written out instead of using `valuesOf`, so this order is the order in the picker. A purpose
 * that is added to the enum has to be added here too, or users can't select it.
 */
const purposes = [
  FriendshipPurpose.ChatPartner,
  FriendshipPurpose.Friends,
  FriendshipPurpose.GameMate,
  FriendshipPurpose.WorkoutBuddy,
  FriendshipPurpose.Dating,
  FriendshipPurpose.Lover,
  FriendshipPurpose.Others,
];

export const basicFields: Field[] = [
  {
    label: 'nickname',
    value: ({ nickname }) => nickname,
    edit: editText('nickname', () => import('./pickers/NicknamePage')),
  },
  {
    label: 'birthday',
    value: ({ birthday }) => birthdayLabel(birthday),
    edit: async ({ birthday }) => changeOf('birthday', await pickBirthday(birthday)),
  },
  measurementField({ name: 'height', min: 120, max: 220, unit: 'cm' }),
  measurementField({ name: 'weight', min: 40, max: 240, unit: 'kg' }),
  enumField({ name: 'role', label: 'role', values: valuesOf(UserRole), labelOf: userRoleLabel }),
  {
    label: 'bio',
    value: ({ intro }) => intro,
    edit: editText('intro', () => import('./pickers/BioPage')),
  },
];

export const personalFields: Field[] = [
  enumField({
    name: 'relationship',
    label: 'profileRelationship',
    wheelTitle: 'relationshipStatus',
    values: valuesOf(Relationship),
    labelOf: relationshipLabel,
  }),
  enumField({ name: 'bodyType', label: 'bodyType', values: valuesOf(BodyType), labelOf: bodyTypeLabel }),
  enumField({ name: 'bloodType', label: 'bloodType', values: valuesOf(BloodType), labelOf: bloodTypeLabel }),
  {
    label: { text: 'MBTI' },
    value: ({ mbti }) => mbtiLabel(mbti),
    edit: async ({ mbti }) => changeOf('mbti', await pickMbti(mbti)),
  },
  {
    label: 'residence',
    value: ({ district, districtCode }) => regionName(district, districtCode),
    edit: async () => {
      const area = await pickRegion(t('residence'));
      // The name and the code have to change together, because `regionName` builds the label from
      // both. If the user cancels, `area` is undefined and is passed on as such.
      return area && { district: area.name, districtCode: area.code };
    },
  },
  {
    label: 'hometown',
    value: ({ hometown, hometownCode }) => regionName(hometown, hometownCode),
    edit: async () => {
      const area = await pickRegion(t('hometown'));
      return area && { hometown: area.name, hometownCode: area.code };
    },
  },
  {
    label: 'career',
    value: ({ industry }) => industryLabel(industry),
    edit: async ({ industry }) => {
      const chosen = await pickFromList({
        title: t('career'),
        values: valuesOf(Industry),
        chosen: [industry],
        labelOf: industryLabel,
      });
      // With a single choice, the page closes with a list of one value. If the user cancels,
      // `chosen` is undefined, and so is the result.
      return changeOf('industry', chosen?.[0]);
    },
  },
  {
    label: 'languagesSpoken',
    value: ({ language }) => joinLabels(languageNames(language)),
    edit: async ({ language: chosen }, editor) => {
      // Applies each new selection at once, because the page has no button that would return it at
      // the end.
      const onChange = (language: number[]) => editor.change({ language });
      const options: LanguagesPageOptions = { chosen, onChange };
      await openScreen(() => import('./pickers/LanguagesPage'), options);
      // The changes have already reached the editor through `onChange`, so nothing is left for the
      // caller to apply.
      return undefined;
    },
  },
];

export const preferenceFields: Field[] = [
  {
    label: 'seeking',
    value: ({ friendshipPurpose }) => joinLabels(friendshipPurpose.map(friendshipPurposeLabel)),
    edit: async ({ friendshipPurpose }) => {
      const chosen = await pickFromList({
        title: t('lookingFor'),
        values: purposes,
        chosen: friendshipPurpose,
        labelOf: friendshipPurposeLabel,
        isMultiple: true,
      });
      // An empty list isn't undefined, so removing all purposes is saved as a change.
      return changeOf('friendshipPurpose', chosen);
    },
  },
  {
    label: 'bodyType',
    value: ({ likeBodyType }) => joinLabels(likeBodyType.map(bodyTypeLabel)),
    // `likeBodyType` is a list and separate from the user's own `bodyType`, although both rows
    // have the same label.
    edit: async ({ likeBodyType }) => changeOf('likeBodyType', await pickBodyTypes(likeBodyType)),
  },
];
