/**
 * Sample posts about a subject, and comments on them. At the first start, the people of the demo community
 * publish them. Each text is used only once or twice.
 */
export interface Topic {
  zh: TopicTexts;
  en: TopicTexts;
}

export interface TopicTexts {
  /** The text of a post, and its pictures. "video:NAME" stands for a video. */
  posts: [text: string, ...pictures: string[]][];
  comments: string[];
}
