import { type ReactNode, useMemo } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { openTopic } from './openTopic';
import { type MarkupOptions, type Mentions, type Piece, parseRichText } from './parseRichText';
import styles from './RichText.module.css';
import { StickerPicture } from './StickerPicture';
import { TextLink, UserLink } from './TextLink';

// In units of 1/375 of the screen width.
const STICKER_SIZE = 20;
const LARGE_STICKER_SIZE = 45;

interface RichTextProps extends MarkupOptions {
  text: string;
  /** Text with more lines than this ends with an ellipsis. */
  maxLines?: number;
  className?: string;
  /** Shown before the text, on its first line. */
  before?: ReactNode;
}

/** Text with stickers, and with links to websites, app pages, users and topics. */
export function RichText(props: RichTextProps) {
  const { text, links, mentions, topics, maxLines = 0, className = '', before } = props;
  const pieces = useMemo(
    () => parseRichText(text.trimEnd(), { links, mentions, topics }),
    [text, links, mentions, topics],
  );
  // A sticker without any text is larger, unless there is only one line for it.
  const isStickerLarge = pieces.length === 1 && maxLines !== 1;
  return (
    <span
      className={`${styles.text} ${maxLines > 0 ? styles.clamped : ''} ${className}`}
      style={{ WebkitLineClamp: maxLines > 0 ? maxLines : undefined }}
    >
      {before}
      <Pieces pieces={pieces} stickerSize={isStickerLarge ? LARGE_STICKER_SIZE : STICKER_SIZE} />
    </span>
  );
}

/** The text of a chat or system message, with stickers, URLs and app links. */
export const LinkifiedText = (props: Omit<RichTextProps, keyof MarkupOptions>) => (
  <RichText links {...props} />
);

/** The text of a post, with links to the mentioned users. */
export const MentionRichText = (props: Omit<RichTextProps, keyof MarkupOptions> & { mentions: Mentions }) => (
  <RichText {...props} />
);

interface PiecesProps {
  pieces: Piece[];
  stickerSize?: number;
}

/** The result of `parseRichText`. Use this in components that parse their text themselves. */
export const Pieces = ({ pieces, stickerSize = STICKER_SIZE }: PiecesProps) =>
  pieces.map((piece, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no id
    piece.kind === 'text' ? piece.text : <PieceView key={index} piece={piece} stickerSize={stickerSize} />,
  );

type SpecialPiece = Exclude<Piece, { kind: 'text' }>;

function PieceView({ piece, stickerSize }: { piece: SpecialPiece; stickerSize: number }) {
  const { text } = piece;
  switch (piece.kind) {
    case 'sticker':
      return <StickerPicture sticker={piece.sticker} size={stickerSize} />;
    case 'app':
      return <AppLinkText text={text} link={piece.link} />;
    case 'web':
      return (
        <TextLink
          className={styles.web}
          onOpen={() => openNamedRoute('/other_common_website', { title: '', url: text })}
        >
          {text}
        </TextLink>
      );
    case 'topic':
      return (
        <TextLink className={styles.name} onOpen={() => openTopic(piece.tag)}>
          <SignedWord text={text} />
        </TextLink>
      );
    case 'mention':
      return <Mention text={text} userId={piece.userId} />;
  }
}

function AppLinkText({ text, link }: { text: string; link: string }) {
  const { links } = useServices();
  return (
    <TextLink className={styles.app} onOpen={() => links.open(link)}>
      {text}
    </TextLink>
  );
}

function Mention({ text, userId }: { text: string; userId?: number }) {
  const className = `${styles.name} ${styles.person}`;
  const name = <SignedWord text={text} />;
  if (userId === undefined) return <span className={className}>{name}</span>;
  return (
    <UserLink className={className} userId={userId}>
      {name}
    </UserLink>
  );
}

/**
 * A mention or topic without a line break between its "@" or "#" and the next character.
 * An invisible character would do the same, but would be copied with the text.
 */
function SignedWord({ text }: { text: string }) {
  const [start = ''] = /^[@#]./u.exec(text) ?? [];
  return (
    <>
      <span className={styles.start}>{start}</span>
      {text.slice(start.length)}
    </>
  );
}
