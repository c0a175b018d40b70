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
import type { ChoiceQuestion } from './pickers/ChoicePage';
import type { LanguagesQuestion } from './pickers/LanguagesPage';
import { pickBirthday } from './pickers/pickBirthday';
import { pickBodyTypes } from './pickers/pickBodyTypes';
import { pickFromWheel } from './pickers/pickFromWheel';
import { pickMbti } from './pickers/pickMbti';
import type { RegionQuestion } from './pickers/RegionPage';
import { worldRegions } from './pickers/regions';

/** One line of the editor: what it is called, what it says now, and how it is changed. */
export interface Field {
  label: TextKey | { text: string };
  value: (profile: GetInfoReply) => string;
  /** Answers with nothing when the user leaves it as it was. */
  edit: (profile: GetInfoReply, editor: ProfileEditController) => Promise<ProfileChanges | undefined>;
}

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

const joined = (labels: string[]) => labels.filter(Boolean).join(' ');

/** As the back end has it, for who reads Chinese. */
const birthdayLabel = (birthday: string) =>
  texts.language === 'zh' || !birthday ? birthday : calendarDay(parseDate(birthday));

/** A picker's answer as a change of one field. */
const asChange =
  <Name extends keyof ProfileChanges>(name: Name) =>
  (value: ProfileChanges[Name] | undefined): ProfileChanges | undefined =>
    value === undefined ? undefined : { [name]: value };

/** The user's own words: not for those who may not edit them. */
const ownWords =
  (
    name: 'nickname' | 'intro',
    load: () => Promise<{ default: React.ComponentType<{ options: { text: string } }> }>,
  ): Field['edit'] =>
  async (profile, editor) => {
    if (!(await editor.mayEdit())) return undefined;
    return asChange(name)(await openScreen<{ text: string }, string>(load, { text: profile[name] }));
  };

/** One value of several, with "not set" as the last. */
const enumerated =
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

const measured =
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

/** The page is there at once, its large table follows: a second tap meanwhile finds nothing to open. */
function chooseRegion(title: string): Promise<Area | undefined> {
  const question: RegionQuestion = { title, areas: [], isWorld: true };
  const load = async () => {
    question.areas = await worldRegions();
    return import('./pickers/RegionPage');
  };
  return openScreen<RegionQuestion, Area>(load, question);
}

const choose = (question: ChoiceQuestion) =>
  openScreen<ChoiceQuestion, number[]>(() => import('./pickers/ChoicePage'), question);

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
    edit: ownWords('nickname', () => import('./pickers/NicknamePage')),
  },
  {
    label: 'birthday',
    value: ({ birthday }) => birthdayLabel(birthday),
    edit: async ({ birthday }) => asChange('birthday')(await pickBirthday(birthday)),
  },
  {
    label: 'height',
    value: ({ height }) => (height ? String(height) : ''),
    edit: measured('height', 120, 220, 'cm'),
  },
  {
    label: 'weight',
    value: ({ weight }) => (weight ? String(weight) : ''),
    edit: measured('weight', 40, 240, 'kg'),
  },
  {
    label: 'role',
    value: ({ role }) => userRoleLabel(role),
    edit: enumerated('role', 'role', UserRole, userRoleLabel),
  },
  {
    label: 'bio',
    value: ({ intro }) => intro,
    edit: ownWords('intro', () => import('./pickers/BioPage')),
  },
];

export const personalFields: Field[] = [
  {
    label: 'profileRelationship',
    value: ({ relationship }) => relationshipLabel(relationship),
    edit: enumerated('relationship', 'relationshipStatus', Relationship, relationshipLabel),
  },
  {
    label: 'bodyType',
    value: ({ bodyType }) => bodyTypeLabel(bodyType),
    edit: enumerated('bodyType', 'bodyType', BodyType, bodyTypeLabel),
  },
  {
    label: 'bloodType',
    value: ({ bloodType }) => bloodTypeLabel(bloodType),
    edit: enumerated('bloodType', 'bloodType', BloodType, bloodTypeLabel),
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
      const area = await chooseRegion(t('residence'));
      return area && { district: area.name, districtCode: area.code };
    },
  },
  {
    label: 'hometown',
    value: ({ hometown, hometownCode }) => regionName(hometown, hometownCode),
    edit: async () => {
      const area = await chooseRegion(t('hometown'));
      return area && { hometown: area.name, hometownCode: area.code };
    },
  },
  {
    label: 'career',
    value: ({ industry }) => industryLabel(industry),
    edit: async ({ industry }) => {
      const values = range(Industry.industry_hidden, Industry.Student);
      const chosen = await choose({ title: t('career'), values, chosen: [industry], labelOf: industryLabel });
      return asChange('industry')(chosen?.[0]);
    },
  },
  {
    label: 'languagesSpoken',
    value: ({ language }) => joined(languageNames(language)),
    edit: async ({ language: chosen }, editor) => {
      const onChange = (language: number[]) => editor.change({ language });
      const question: LanguagesQuestion = { chosen, onChange };
      await openScreen(() => import('./pickers/LanguagesPage'), question);
      return undefined;
    },
  },
];

export const preferenceFields: Field[] = [
  {
    label: 'seeking',
    value: ({ friendshipPurpose }) => joined(friendshipPurpose.map(friendshipPurposeLabel)),
    edit: async ({ friendshipPurpose: chosen }) =>
      asChange('friendshipPurpose')(
        await choose({
          title: t('lookingFor'),
          values: purposes,
          chosen,
          labelOf: friendshipPurposeLabel,
          several: true,
        }),
      ),
  },
  {
    label: 'bodyType',
    value: ({ likeBodyType }) => joined(likeBodyType.map(bodyTypeLabel)),
    edit: async ({ likeBodyType }) => asChange('likeBodyType')(await pickBodyTypes(likeBodyType)),
  },
];
