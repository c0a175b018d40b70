import { userRoleLabel } from './userRoleLabel';

interface Body {
  age: number;
  height: number;
  weight: number;
  role?: number;
}

/** "27/178cm/68kg/Vers", as far as somebody tells. */
export const bodyFacts = ({ age, height, weight, role = 0 }: Body): string =>
  [age, height && `${height}cm`, weight && `${weight}kg`, userRoleLabel(role)].filter(Boolean).join('/');
