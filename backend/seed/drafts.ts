/*
 * Turns the topic texts and snapshots into posts without authors, then mixes them so that repeated
 * pictures don't cluster. Topic drafts keep their fixed pictures and their topic's comments, while
 * snapshot drafts get a random choice of pictures and no comments. Both kinds go through the same
 * shuffle.
 */
import type { Language } from '../formatting';
import type { Random } from './random';
import { snapshots, type TopicTexts, topics } from './topics';

/** A post that doesn't have an author yet. */
export interface Draft {
  text: string;
  pictures: string[];
  language: Language;
  comments: string[];
}

/** Returns all drafts in random order. */
export const shuffledDrafts = (random: Random): Draft[] =>
  shuffle([...draftsFromTopics(), ...draftsFromSnapshots(random)], random);

export function draftsFromTopics(): Draft[] {
  return topics.flatMap((topic) =>
    (['zh', 'en'] as const).flatMap((language) => {
      const { posts, comments }: TopicTexts = topic[language];
      return posts.map(([text, ...pictures]) => ({ text, pictures, language, comments }));
    }),
  );
}

function draftsFromSnapshots(random: Random): Draft[] {
  const createDraft = (text: string, language: Language, pictures: string[]): Draft => {
    const chosen = random.sample(pictures, 1 + random.below(pictures.length));
    return { text, pictures: chosen, language, comments: [] };
  };
  return snapshots.flatMap(({ pictures, zh, en }) => [
    ...zh.map((text) => createDraft(text, 'zh', pictures)),
    ...en.map((text) => createDraft(text, 'en', pictures)),
  ]);
}

/** Shuffles the drafts, and spreads drafts with the same picture as far apart as possible. */
function shuffle(drafts: readonly Draft[], random: Random): Draft[] {
  const byPicture = new Map<string, Draft[]>();
  for (const draft of random.sample([...drafts], drafts.length)) {
    // Only the first picture counts for the spreading. A draft without pictures is grouped by its
    // text.
    const cover = draft.pictures[0] ?? draft.text;
    byPicture.set(cover, [...(byPicture.get(cover) ?? []), draft]);
  }
  // Each group is spread evenly over the range from 0 to 1 with a random offset. Two drafts with
  // `first` = 0.4 get the places 0.2 and 0.7, so sorting by place keeps them half a feed apart.
  const placed = [...byPicture.values()].flatMap((group) => {
    const first = random.next();
    return group.map((draft, n) => ({ draft, place: (first + n) / group.length }));
  });
  return placed.sort((a, b) => a.place - b.place).map(({ draft }) => draft);
}
