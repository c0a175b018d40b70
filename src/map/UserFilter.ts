/** By which a user narrows the people shown nearby. Absent lists and bounds ask for nothing. */
export interface UserFilter {
  /** While it is off, no criterion applies. */
  isOpen: boolean;
  /** One column instead of a grid; no criterion. */
  isList: boolean;
  /** Only people who passed the face verification. */
  isFace: boolean;
  languages?: number[];
  roles?: number[];
  ageMin?: number;
  ageMax?: number;
  heightMin?: number;
  heightMax?: number;
  weightMin?: number;
  weightMax?: number;
  isOnline: boolean;
  isVerified: boolean;
  isVip: boolean;
  relationship?: number[];
  lookFor?: number[];
  constellation?: string[];
  mbti?: number[];
}
