import type { TextKey } from '@/app/texts/texts';

const night = '\u{1F303}';
const sunrise = '\u{1F307}';
const day = '\u{1F3D9}\u{FE0F}';
const dusk = '\u{1F306}';

/** Each greeting from its hour on. */
const greetings: { from: number; text: TextKey; emoji: string }[] = [
  { from: 18, text: 'greetingEvening', emoji: night },
  { from: 15, text: 'greetingAfternoon', emoji: dusk },
  { from: 12, text: 'greetingNoon', emoji: day },
  { from: 10, text: 'greetingLateMorning', emoji: day },
  { from: 5, text: 'greetingMorning', emoji: sunrise },
  { from: 0, text: 'greetingNight', emoji: night },
];

export const greeting = (hour: number) => greetings.find(({ from }) => hour >= from)!;
