/**
 * Draws a portrait for each person in people.tsv and travellers.tsv who has none yet. Run it with
 * `npx tsx backend/seed/drawFaces.ts`. The heads are "Lorelei" by Lisa Wischofsky, CC0 1.0.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { createAvatar } from '@dicebear/core';
import * as lorelei from '@dicebear/lorelei';
import sharp from 'sharp';
import { people, type SeedPerson, travellers } from './people';

const folder = (name: string) => fileURLToPath(new URL(`./${name}/`, import.meta.url));
const photos = readdirSync(folder('photos')).filter((file) => file.endsWith('.jpg'));
/** The numbers of the short and long hairstyles in the avatar library. */
const shortHair = [1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 20, 22, 28, 37, 38, 39, 43, 44, 46, 47];
const longHair = [13, 15, 16, 18, 19, 24, 32, 35];
const skinColors = ['fbe3d2', 'f6d2b6', 'f3c9a5', 'e9b78c', 'd59e72', 'a9714b'];
const hairColors = ['1d1a1f', '2a1e1d', '3a2a23', '241f22', '5a3c28', '8a5a35'];
const shirtColors = [
  '#2f4f8f',
  '#2f7a64',
  '#f7617c',
  '#ffb347',
  '#5aa9e6',
  '#7b5bd6',
  '#2b2f3a',
  '#ff7f5c',
  '#e8e4dc',
];
const mouths = [
  'happy01',
  'happy02',
  'happy04',
  'happy05',
  'happy08',
  'happy11',
  'happy13',
  'happy16',
] as const;

/**
 * Chooses one of several variants by the person's number, so that people with consecutive numbers look
 * different. Each feature needs its own `step`, so that the same features don't always appear together.
 */
type Choose = <T>(variants: readonly T[], step: number) => T;

async function drawPortrait(person: SeedPerson, number: number): Promise<void> {
  const choose: Choose = (variants, step) => variants[(number * step + (number >> 3)) % variants.length]!;
  const figure = await sharp(Buffer.from(drawFigure(person, choose)))
    .resize(470, 470)
    .toBuffer();
  const background = await blurPhoto(choose(photos, 11));
  await sharp(background)
    .composite([{ input: figure, left: 5, top: 10 }])
    .jpeg({ quality: 80 })
    .toFile(`${folder('faces')}${person.face}.jpg`);
}

function drawFigure({ face, marks }: SeedPerson, choose: Choose): string {
  const hasLongHair = marks.includes('long-hair');
  const hairColor = [choose(hairColors, 5)];
  const hair = `variant${String(choose(hasLongHair ? longHair : shortHair, 4)).padStart(2, '0')}`;
  const head = createAvatar(lorelei, {
    seed: face,
    hair: [hair as 'variant01'],
    hairColor,
    eyebrowsColor: hairColor,
    skinColor: [choose(skinColors, 7)],
    mouth: [choose(mouths, 3)],
    beardProbability: hasLongHair ? 0 : 8,
    glassesProbability: 20,
    hairAccessoriesProbability: 0,
    earringsProbability: 10,
  }).toString();
  const shirt = `<path d="M70 980c14-130 130-168 262-196 40 96 226 104 290-10 140 30 250 70 268 206z" fill="${choose(shirtColors, 2)}"/>
     <path d="M332 784c40 96 226 104 290-10" fill="none" stroke="#0003" stroke-width="22" stroke-linecap="round"/>`;
  return head.replace(/<\/svg>$/, `${shirt}</svg>`);
}

const blurPhoto = (name: string): Promise<Buffer> =>
  sharp(`${folder('photos')}${name}`)
    .resize(480, 480)
    .blur(9)
    .modulate({ brightness: 1.12 })
    .toBuffer();

mkdirSync(folder('faces'), { recursive: true });
for (const [number, person] of [...people, ...travellers].entries()) {
  if (!existsSync(`${folder('faces')}${person.face}.jpg`)) await drawPortrait(person, number);
}
