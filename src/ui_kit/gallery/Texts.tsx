/*
 * Feeds each text component with inputs that trigger one special case, and puts a caption above
 * most of them that says what to expect. The samples at the top are constants shared by several
 * components, so the same text can be compared in different renderings. The last section is
 * interactive: its buttons change the same input state that the field displays.
 */
import { useState } from 'react';
import { CommentRichText } from '../richtext/CommentRichText';
import { ExpandableText } from '../richtext/ExpandableText';
import { KeywordHighlightText } from '../richtext/KeywordHighlightText';
import { RichInput } from '../richtext/RichInput';
import { RichInputState } from '../richtext/RichInputState';
import { LinkifiedText, MentionRichText } from '../richtext/RichText';
import { CopyPopup } from '../text/CopyPopup';
import { Buttons } from './Buttons';
import styles from './gallery.module.css';
import { Section } from './Section';

/**
 * Long enough to exceed the limits of two and three lines used below, so that the texts really
 * collapse. It also contains a mention, for the sample that allows any.
 */
const longText =
  '第二次走这条山路，第一次带上咖啡。@林屿 背着炉子，所以最好的位置归他。雾散开的时候，对面的山脊一层一层地露出来，像有人把窗帘拉开。我们在石头上坐了一个多小时，谁也没说话，只听见水开的声音。下山的时候膝盖有点抖，但是已经开始商量下个周末去哪里了：也许是湖边，也许还是这里。';
const mentions = { 林屿: 7, 'A Che': 8 };
/**
 * Mixes right-to-left script with a Latin word, so both directions occur in one line. It is used
 * for a message, a reply and an expandable text.
 */
const uyghur = 'مەن Quon دا';

/** The section of the UI kit's gallery with rich texts, collapsed texts and the rich text field. */
export function Texts() {
  // The short sample that ends with line breaks is written as an expression in braces, because a
  // quoted JSX attribute would keep `\n` as a backslash and a letter.
  return (
    <>
      <Section title="Rich texts">
        <div className={`${styles.stack} ${styles.texts}`}>
          <Caption>A sticker without text is larger</Caption>
          <LinkifiedText text="[1003]" />
          <Caption>A web link and two stickers</Caption>
          <LinkifiedText text="路线在 https://example.com/trail?id=12 里 [1008][1009]" />
          <Caption>A link to a page of the app</Caption>
          <LinkifiedText text="请先完成<uri=quonapp://setting/verify>真人认证</uri>。" />
          <Caption>Mentions of two users, one with a space in the name</Caption>
          <MentionRichText text="Lunch with @A Che and @林屿 today 🏔️" mentions={mentions} />
          <Caption>A reply to a comment</Caption>
          <CommentRichText
            text="@林屿 明天见"
            mentions={mentions}
            recipient={{ userId: 8, nickname: 'A Che' }}
          />
          <Caption>A message and a reply in Uyghur, from right to left</Caption>
          <LinkifiedText text={uyghur} />
          <CommentRichText text={uyghur} mentions={{}} recipient={{ userId: 8, nickname: 'A Che' }} />
          <Caption>A search result with a highlighted keyword</Caption>
          <KeywordHighlightText text="周六去看海，周日去爬山" keyword="周" bold />
          <Caption>A tap offers to copy this name</Caption>
          <CopyPopup text="林屿">林屿</CopyPopup>
        </div>
      </Section>
      <Section title="Collapsed texts">
        <div className={`${styles.stack} ${styles.texts}`} data-testid="folded">
          <Caption>Can be expanded and collapsed</Caption>
          <ExpandableText text={longText} mentions="any" />
          <Caption>Can’t be collapsed again</Caption>
          <ExpandableText text={longText} toggle="once" maxLines={3} />
          <Caption>With an arrow</Caption>
          <ExpandableText text={longText} toggle="arrow" maxLines={2} />
          <Caption>Texts that fit have no button</Caption>
          <ExpandableText text={'Short enough. #coffee #hiking \n\n'} topics />
          <ExpandableText text={uyghur} />
        </div>
      </Section>
      <Section title="Rich field">
        <FieldDemo />
      </Section>
    </>
  );
}

/** Says what the example below it should look like. */
const Caption = ({ children }: { children: string }) => <p className={styles.caption}>{children}</p>;

function FieldDemo() {
  // Created once and kept, so the typed text survives new renders. The field and the buttons must
  // get the same object, or the buttons would change a text that nobody sees.
  const [input] = useState(() => new RichInputState(60));
  return (
    <div className={styles.stack}>
      <RichInput input={input} hint="真诚才是必杀技" className={styles.field} testId="rich_input" />
      <Buttons
        actions={{
          // Stickers are plain text in brackets, in the same notation as in the samples above.
          Emoji: () => input.append('[1003]'),
          Mention: () => input.addMention({ nickname: '林屿', userId: 7 }),
          Delete: () => input.deleteBackward(),
          Clear: () => input.reset(),
        }}
      />
    </div>
  );
}
