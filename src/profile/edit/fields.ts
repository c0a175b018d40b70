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
import { worldRegions } from './pickers/regions';

/** A row of the profile editor. */
export interface Field {
  label: TextKey | { text: string };
  value: (profile: GetInfoReply) => string;
  /** Lets the user edit the field. Resolves to undefined if they cancel. */
  edit: (profile: GetInfoReply, editor: ProfileEditController) => Promise<ProfileChanges | undefined>;
}

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

const joinLabels = (labels: string[]) => labels.filter(Boolean).join(' ');

const birthdayLabel = (birthday: string) =>
  texts.language === 'zh' || !birthday ? birthday : calendarDay(parseDate(birthday));

/** Returns the change of a field to the picked value, or undefined if the user has cancelled the picker. */
const changeOf = <Name extends keyof ProfileChanges>(
  name: Name,
  picked: ProfileChanges[Name] | undefined,
): ProfileChanges | undefined => (picked === undefined ? undefined : { [name]: picked });

type TextPage = React.ComponentType<{ options: { text: string } }>;

/** Opens a page to edit a text, unless the account is banned from editing. */
function editText(name: 'nickname' | 'intro', loadPage: () => Promise<{ default: TextPage }>): Field['edit'] {
  return async (profile, editor) => {
    if (!(await editor.checkEditAllowed())) return undefined;
    const text = await openScreen<{ text: string }, string>(loadPage, { text: profile[name] });
    return changeOf(name, text);
  };
}

interface EnumField<Value extends number> {
  name: 'role' | 'relationship' | 'bodyType' | 'bloodType';
  title: TextKey;
  /** The enum, whose value 0 means that the field isn't set. */
  values: Record<string, Value | string>;
  labelOf: (value: Value) => string;
}

/** Opens a wheel with the values of an enum, and "not set" as the last one. */
function pickEnumValue<Value extends number>(field: EnumField<Value>): Field['edit'] {
  const { name, title, values, labelOf } = field;
  const numbers = Object.values(values).filter((value) => typeof value === 'number');
  return async (profile) => {
    const picked = await pickFromWheel({
      title: t(title),
      values: [...numbers.filter(Boolean), 0],
      value: profile[name],
      labelOf: (value) => labelOf(value as Value) || t('leaveUnset'),
    });
    return changeOf(name, picked);
  };
}

function pickMeasurement(name: 'height' | 'weight', from: number, to: number, unit: string): Field['edit'] {
  return async (profile) => {
    const picked = await pickFromWheel({
      title: t(name),
      values: range(from, to),
      value: profile[name],
      labelOf: (value) => `${value} ${unit}`,
    });
    return changeOf(name, picked);
  };
}

/** The page with all countries opens before its data has loaded, so that a second tap has no effect. */
function pickRegion(title: string): Promise<Area | undefined> {
  const options: RegionPageOptions = { title, areas: [], isWorld: true };
  const load = async () => {
    options.areas = await worldRegions();
    return import('./pickers/RegionPage');
  };
  return openScreen<RegionPageOptions, Area>(load, options);
}

const pickFromList = (options: ChoicePageOptions) =>
  openScreen<ChoicePageOptions, number[]>(() => import('./pickers/ChoicePage'), options);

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
  {
    label: 'height',
    value: ({ height }) => (height ? String(height) : ''),
    edit: pickMeasurement('height', 120, 220, 'cm'),
  },
  {
    label: 'weight',
    value: ({ weight }) => (weight ? String(weight) : ''),
    edit: pickMeasurement('weight', 40, 240, 'kg'),
  },
  {
    label: 'role',
    value: ({ role }) => userRoleLabel(role),
    edit: pickEnumValue({ name: 'role', title: 'role', values: UserRole, labelOf: userRoleLabel }),
  },
  {
    label: 'bio',
    value: ({ intro }) => intro,
    edit: editText('intro', () => import('./pickers/BioPage')),
  },
];

export const personalFields: Field[] = [
  {
    label: 'profileRelationship',
    value: ({ relationship }) => relationshipLabel(relationship),
    edit: pickEnumValue({
      name: 'relationship',
      title: 'relationshipStatus',
      values: Relationship,
      labelOf: relationshipLabel,
    }),
  },
  {
    label: 'bodyType',
    value: ({ bodyType }) => bodyTypeLabel(bodyType),
    edit: pickEnumValue({ name: 'bodyType', title: 'bodyType', values: BodyType, labelOf: bodyTypeLabel }),
  },
  {
    label: 'bloodType',
    value: ({ bloodType }) => bloodTypeLabel(bloodType),
    edit: pickEnumValue({
      name: 'bloodType',
      title: 'bloodType',
      values: BloodType,
      labelOf: bloodTypeLabel,
    }),
  },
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
      const values = range(Industry.industry_hidden, Industry.Student);
      const chosen = await pickFromList({
        title: t('career'),
        values,
        chosen: [industry],
        labelOf: industryLabel,
      });
      return changeOf('industry', chosen?.[0]);
    },
  },
  {
    label: 'languagesSpoken',
    value: ({ language }) => joinLabels(languageNames(language)),
    edit: async ({ language: chosen }, editor) => {
      const onChange = (language: number[]) => editor.change({ language });
      const options: LanguagesPageOptions = { chosen, onChange };
      await openScreen(() => import('./pickers/LanguagesPage'), options);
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
      return changeOf('friendshipPurpose', chosen);
    },
  },
  {
    label: 'bodyType',
    value: ({ likeBodyType }) => joinLabels(likeBodyType.map(bodyTypeLabel)),
    edit: async ({ likeBodyType }) => changeOf('likeBodyType', await pickBodyTypes(likeBodyType)),
  },
];
