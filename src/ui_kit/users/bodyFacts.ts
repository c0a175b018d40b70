import { userRoleLabel } from './userRoleLabel';

interface Body {
  age: number;
  height: number;
  weight: number;
}

/** "27/178cm/68kg", as far as somebody tells. */
export const bodyFacts = ({ age, height, weight }: Body): string =>
  joined([age, height && `${height}cm`, weight && `${weight}kg`], '/');

/** The same with his role, "27/178cm/68kg/Vers". */
export const bodyAndRole = (person: Body & { role: number }, separator = '/'): string =>
  joined([bodyFacts(person), userRoleLabel(person.role)], separator);

const joined = (facts: (string | number)[], separator: string) => facts.filter(Boolean).join(separator);
