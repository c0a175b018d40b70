import { type ReactNode, useMemo } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { openTopic } from './openTopic';
import { type MarkupOptions, type Mentions, type Piece, parseRichText } from './parseRichText';
import styles from './RichText.module.css';
import { StickerPicture } from './StickerPicture';
import { TextLink, UserLink } from './TextLink';

interface RichTextProps extends MarkupOptions {
  text: string;
  /** Ends with an ellipsis after this many lines. */
  maxLines?: number;
  /** Size, line height and colour; without them the text takes those around it. */
  className?: string;
  /** Stands before the text, on its first line. */
  before?: ReactNode;
}

/** A text of users or of the house, with the stickers, links, people and topics in it. A tap opens what it names. */
export function RichText(props: RichTextProps) {
  const { text, links, mentions, topics, maxLines = 0, className = '', before } = props;
  const pieces = useMemo(
    () => parseRichText(text.trimEnd(), { links, mentions, topics }),
    [text, links, mentions, topics],
  );
  const alone = pieces.length === 1 && maxLines !== 1;
  return (
    <span
      className={`${styles.text} ${maxLines > 0 ? styles.clamped : ''} ${className}`}
      style={{ WebkitLineClamp: maxLines > 0 ? maxLines : undefined }}
    >
      {before}
      <Pieces pieces={pieces} stickerSize={alone ? 45 : 20} />
    </span>
  );
}

/** A chat message or a notice. */
export const LinkifiedText = (props: Omit<RichTextProps, keyof MarkupOptions>) => (
  <RichText links {...props} />
);

/** A post with the people whom it mentions. */
export const MentionRichText = (props: Omit<RichTextProps, keyof MarkupOptions> & { mentions: Mentions }) => (
  <RichText {...props} />
);

export const Pieces = ({ pieces, stickerSize = 20 }: { pieces: Piece[]; stickerSize?: number }) =>
  pieces.map((piece, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no identity but their place
    piece.kind === 'text' ? piece.text : <PieceView key={index} piece={piece} stickerSize={stickerSize} />,
  );

type Special = Exclude<Piece, { kind: 'text' }>;

function PieceView({ piece, stickerSize }: { piece: Special; stickerSize: number }) {
  const { kind, text } = piece;
  if (kind === 'sticker') return <StickerPicture sticker={piece.sticker} size={stickerSize} />;
  if (kind === 'app') return <AppLinkText {...piece} />;
  if (kind === 'web') {
    const open = () => openNamedRoute('/other_common_website', { title: '', url: text });
    return (
      <TextLink className={styles.web} onOpen={open}>
        {text}
      </TextLink>
    );
  }
  // Its sign never ends a line alone. What can be copied holds no invisible characters.
  const [start = ''] = /^../u.exec(text) ?? [];
  const named = (
    <>
      <span className={styles.start}>{start}</span>
      {text.slice(start.length)}
    </>
  );
  if (kind === 'topic')
    return (
      <TextLink className={styles.name} onOpen={() => openTopic(piece.tag)}>
        {named}
      </TextLink>
    );
  const person = `${styles.name} ${styles.person}`;
  if (piece.userId === undefined) return <span className={person}>{named}</span>;
  return (
    <UserLink className={person} userId={piece.userId}>
      {named}
    </UserLink>
  );
}

function AppLinkText({ text, link }: { text: string; link: string }) {
  const { links } = useServices();
  return (
    <TextLink className={styles.app} onOpen={() => links.open(link)}>
      {text}
    </TextLink>
  );
}
