import { userRoleLabel } from './userRoleLabel';

interface Body {
  age: number;
  height: number;
  weight: number;
}

/** Returns, for example, "27/178cm/68kg". Facts that the user hasn't entered are left out. */
export const bodyFacts = ({ age, height, weight }: Body): string =>
  joined([age, height && `${height}cm`, weight && `${weight}kg`], '/');

/** Adds the user's role to the body facts: "27/178cm/68kg/Vers". */
export const bodyAndRole = (person: Body & { role: number }, separator = '/'): string =>
  joined([bodyFacts(person), userRoleLabel(person.role)], separator);

const joined = (facts: (string | number)[], separator: string) => facts.filter(Boolean).join(separator);
