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

/** Converts the result of a picker into a change of one field. */
const asChange =
  <Name extends keyof ProfileChanges>(name: Name) =>
  (value: ProfileChanges[Name] | undefined): ProfileChanges | undefined =>
    value === undefined ? undefined : { [name]: value };

/** Opens a page to edit a text, unless the account is banned from editing. */
const editText =
  (
    name: 'nickname' | 'intro',
    load: () => Promise<{ default: React.ComponentType<{ options: { text: string } }> }>,
  ): Field['edit'] =>
  async (profile, editor) => {
    if (!(await editor.checkEditAllowed())) return undefined;
    return asChange(name)(await openScreen<{ text: string }, string>(load, { text: profile[name] }));
  };

/** Opens a wheel with the values of an enum, and "not set" as the last one. */
const pickEnumValue =
  (
    name: 'role' | 'relationship' | 'bodyType' | 'bloodType',
    title: TextKey,
    values: object,
    labelOf: (value: never) => string,
  ): Field['edit'] =>
  async (profile) => {
    const numbers = Object.values(values).filter((value): value is number => typeof value === 'number');
    const picked = await pickFromWheel({
      title: t(title),
      values: [...numbers.filter(Boolean), 0],
      value: profile[name],
      labelOf: (value) => labelOf(value as never) || t('leaveUnset'),
    });
    return asChange(name)(picked);
  };

const pickMeasurement =
  (name: 'height' | 'weight', from: number, to: number, unit: string): Field['edit'] =>
  async (profile) =>
    asChange(name)(
      await pickFromWheel({
        title: t(name),
        values: range(from, to),
        value: profile[name],
        labelOf: (value) => `${value} ${unit}`,
      }),
    );

/** The page opens at once, and its large table loads while it slides in. A second tap then has no effect. */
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
    edit: async ({ birthday }) => asChange('birthday')(await pickBirthday(birthday)),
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
    edit: pickEnumValue('role', 'role', UserRole, userRoleLabel),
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
    edit: pickEnumValue('relationship', 'relationshipStatus', Relationship, relationshipLabel),
  },
  {
    label: 'bodyType',
    value: ({ bodyType }) => bodyTypeLabel(bodyType),
    edit: pickEnumValue('bodyType', 'bodyType', BodyType, bodyTypeLabel),
  },
  {
    label: 'bloodType',
    value: ({ bloodType }) => bloodTypeLabel(bloodType),
    edit: pickEnumValue('bloodType', 'bloodType', BloodType, bloodTypeLabel),
  },
  {
    label: { text: 'MBTI' },
    value: ({ mbti }) => mbtiLabel(mbti),
    edit: async ({ mbti }) => asChange('mbti')(await pickMbti(mbti)),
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
      return asChange('industry')(chosen?.[0]);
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
    edit: async ({ friendshipPurpose: chosen }) =>
      asChange('friendshipPurpose')(
        await pickFromList({
          title: t('lookingFor'),
          values: purposes,
          chosen,
          labelOf: friendshipPurposeLabel,
          isMultiple: true,
        }),
      ),
  },
  {
    label: 'bodyType',
    value: ({ likeBodyType }) => joinLabels(likeBodyType.map(bodyTypeLabel)),
    edit: async ({ likeBodyType }) => asChange('likeBodyType')(await pickBodyTypes(likeBodyType)),
  },
];
