/*
 * Picks the greeting text key and emoji for an hour of the day by searching a table of start
 * hours.
 */
import type { TextKey } from '@/app/texts/texts';

const night = '\u{1F303}';
const sunrise = '\u{1F307}';
const day = '\u{1F3D9}\u{FE0F}';
const dusk = '\u{1F306}';

/** The greetings and the hours at which they start, latest first. */
const greetings: { startHour: number; text: TextKey; emoji: string }[] = [
  { startHour: 18, text: 'greetingEvening', emoji: night },
  { startHour: 15, text: 'greetingAfternoon', emoji: dusk },
  { startHour: 12, text: 'greetingNoon', emoji: day },
  { startHour: 10, text: 'greetingLateMorning', emoji: day },
  { startHour: 5, text: 'greetingMorning', emoji: sunrise },
  { startHour: 0, text: 'greetingNight', emoji: night },
];

/**
 * Takes the first match, so 16 passes over 18 and stops at 15. The entry for 0 matches any hour
 * left over, which is why the `!` holds for 0 to 23.
 */
export const greeting = (hour: number) => greetings.find(({ startHour }) => hour >= startHour)!;
