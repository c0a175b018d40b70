import { type ReactNode, useMemo } from 'react';
import { parseAppLink } from '@/app/links/AppLink';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { assetUrl } from '../images/assets';
import { openTopic } from './openTopic';
import { type Marks, type Mentions, type Piece, parseRichText } from './parseRichText';
import styles from './RichText.module.css';

export interface RichTextProps extends Marks {
  text: string;
  /** Ends with an ellipsis after this many lines. */
  maxLines?: number;
  /** Size, line height and colour; without them the text takes those around it. */
  className?: string;
  /** Stands before the text, on its first line. */
  before?: ReactNode;
}

/** A text of users or of the house, with the stickers, links, people and topics in it. A tap opens what it names. */
export function RichText({
  text,
  links,
  mentions,
  topics,
  maxLines = 0,
  className = '',
  before,
}: RichTextProps) {
  const pieces = useMemo(
    () => parseRichText(text, { links, mentions, topics }),
    [text, links, mentions, topics],
  );
  const big = pieces.length === 1 && maxLines !== 1;
  return (
    <span
      className={`${styles.text} ${maxLines > 0 ? styles.clamped : ''} ${className}`}
      style={{ WebkitLineClamp: maxLines > 0 ? maxLines : undefined }}
    >
      {before}
      {drawPieces(pieces, big)}
    </span>
  );
}

/** A chat message or a notice. */
export const LinkifiedText = (props: Omit<RichTextProps, keyof Marks>) => <RichText links {...props} />;

/** A post with the people whom it mentions. */
export const MentionRichText = (props: Omit<RichTextProps, keyof Marks> & { mentions: Mentions }) => (
  <RichText {...props} />
);

export const drawPieces = (pieces: Piece[], big = false) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no identity but their place
  pieces.map((piece, index) => <PieceView key={index} piece={piece} big={big} />);

function PieceView({ piece, big }: { piece: Piece; big: boolean }) {
  switch (piece.kind) {
    case 'text':
      return piece.text;
    case 'sticker':
      return (
        <img
          className={styles.sticker}
          data-big={big}
          src={assetUrl(piece.sticker.picture)}
          alt={`[${piece.sticker.name}]`}
          draggable={false}
        />
      );
    case 'web':
      return (
        <TextLink
          className={styles.web}
          onOpen={() => openNamedRoute('/other_common_website', { title: '', url: piece.text })}
        >
          {piece.text}
        </TextLink>
      );
    case 'app':
      return <AppLinkView {...piece} />;
    case 'mention':
      return piece.userId === undefined ? (
        <span className={styles.name}>{piece.text}</span>
      ) : (
        <UserLink userId={piece.userId}>{piece.text}</UserLink>
      );
    case 'topic':
      return (
        <TextLink className={styles.name} onOpen={() => openTopic(piece.tag)}>
          {piece.text}
        </TextLink>
      );
  }
}

function AppLinkView({ text, link }: { text: string; link: string }) {
  const { links } = useServices();
  const open = () => {
    const target = parseAppLink(link);
    if (target) links.deliverAppLink(target);
  };
  return (
    <TextLink className={styles.app} onOpen={open}>
      {text}
    </TextLink>
  );
}

export function UserLink(props: { userId: number; className?: string; children: string }) {
  const { userId, className = styles.name, children } = props;
  const open = () => openNamedRoute('/user_user_home', { userId }, { skipIfCurrent: false });
  return (
    <TextLink className={className} onOpen={open}>
      {children}
    </TextLink>
  );
}

interface TextLinkProps {
  /** The name for screen readers where no text says it. */
  label?: string;
  className?: string;
  onOpen: () => unknown;
  children: ReactNode;
}

/** Wraps with the words around it, as no button does. What lies under the text isn't tapped with it. */
export function TextLink(props: TextLinkProps) {
  const { className = '', label, onOpen, children } = props;
  return (
    // biome-ignore lint/a11y/useSemanticElements: the app's pages have no addresses that an anchor could name
    <span
      role="link"
      tabIndex={0}
      aria-label={label}
      className={`${styles.link} ${className}`}
      onClick={(event) => {
        event.stopPropagation();
        onOpen();
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') onOpen();
      }}
    >
      {children}
    </span>
  );
}
