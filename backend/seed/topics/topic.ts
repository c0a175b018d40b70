/** Posts about one kind of thing, and what people say under them. Each sentence is used once or twice at most. */
export interface Topic {
  zh: Talk;
  en: Talk;
}

export interface Talk {
  /** A text with its photographs; "video:NAME" stands for a clip. */
  posts: [text: string, ...pictures: string[]][];
  comments: string[];
}
