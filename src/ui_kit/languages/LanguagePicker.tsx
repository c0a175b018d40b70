import { observer } from 'mobx-react-lite';
import { useMemo, useRef, useState } from 'react';
import { groupByLetter } from '@/app/texts/indexLetter';
import { t, texts } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { SheetHandle } from '../dialogs/SheetHandle';
import { showToast } from '../feedback/overlay';
import { Icon } from '../images/Icon';
import { SearchField } from '../inputs/SearchField';
import { LetterIndex, scrollToLetter } from '../lists/LetterIndex';
import { EmptyPlaceholder } from '../placeholders/EmptyPlaceholder';
import { KeywordHighlightText } from '../richtext/KeywordHighlightText';
import styles from './LanguagePicker.module.css';
import { findLanguages, spokenLanguages } from './languages';

const MAX_LANGUAGES = 5;
/** Within it (in ms) a second tap is meant for what lay there at the first one. */
const DOUBLE_TAP = 600;

interface LanguagePickerProps {
  /** Their ids, in the order in which they were chosen. */
  chosen: readonly number[];
  /** Each tap counts at once. */
  onChange: (chosen: number[]) => void;
  /** It fills a page that names it; otherwise a sheet. */
  isPage?: boolean;
}

/** Up to five languages, from a list with an index of letters or by their name. */
export const LanguagePicker = observer(function LanguagePicker(props: LanguagePickerProps) {
  const { chosen, onChange, isPage = false } = props;
  const [text, setText] = useState('');
  const list = useRef<HTMLDivElement>(null);
  const lastFind = useRef(Number.NEGATIVE_INFINITY);
  const { language } = texts;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names are those of the app's language
  const languages = useMemo(spokenLanguages, [language]);
  const groups = useMemo(() => groupByLetter(languages), [languages]);
  const nameOf = (id: number) => languages.find((entry) => entry.id === id)?.name;
  const toggle = (id: number) => {
    if (chosen.includes(id)) return onChange(chosen.filter((other) => other !== id));
    setText('');
    if (chosen.length >= MAX_LANGUAGES) return showToast(t(isPage ? 'selectionLimit' : 'languageLimit'));
    onChange([...chosen, id]);
  };
  const chooseFound = (id: number) => {
    lastFind.current = performance.now();
    toggle(id);
  };
  /** Where a find lay, the chosen ones lie as soon as it is one of them. */
  const toggleChip = (id: number) => {
    if (performance.now() - lastFind.current > DOUBLE_TAP) toggle(id);
  };
  const found = findLanguages(text, languages).filter(({ id }) => !chosen.includes(id));
  return (
    <div className={styles.picker} data-page={isPage} data-testid="language_picker">
      {!isPage && <SheetHandle />}
      <SearchField
        value={text}
        onChange={setText}
        hint={t(isPage ? 'searchLanguages' : 'searchMap')}
        maxLength={isPage ? 10 : undefined}
        round
      />
      {/* Whoever scrolled among others sees the first finds first. */}
      <div key={text.trim()} ref={list} className={styles.list} data-scroller>
        {text.trim() ? (
          <>
            {found.map(({ id, name }) => (
              <Pressable key={id} className={styles.found} press="row" onClick={() => chooseFound(id)}>
                <KeywordHighlightText text={name} keyword={text.trim()} />
              </Pressable>
            ))}
            {found.length === 0 && <EmptyPlaceholder />}
          </>
        ) : (
          <>
            {chosen.length > 0 && (
              <>
                <h2 className={styles.title}>{t('languagesSelected')}</h2>
                <div className={styles.chosen}>
                  {chosen.map((id) => (
                    <LanguageChip key={id} name={nameOf(id)} isChosen onClick={() => toggleChip(id)} />
                  ))}
                </div>
              </>
            )}
            <h2 className={styles.title}>{t('languagesAvailable')}</h2>
            {[...groups].map(([letter, entries]) => (
              <section key={letter} data-letter={letter}>
                <h3 className={styles.letter}>{letter}</h3>
                {entries.map(({ id, name }) => (
                  <LanguageChip
                    key={id}
                    name={name}
                    isChosen={chosen.includes(id)}
                    onClick={() => toggleChip(id)}
                  />
                ))}
              </section>
            ))}
          </>
        )}
      </div>
      {!text.trim() && (
        <LetterIndex
          className={styles.index}
          letters={[...groups.keys()]}
          onLetter={(letter) => scrollToLetter(list.current, letter)}
        />
      )}
    </div>
  );
});

interface LanguageChipProps {
  name?: string;
  isChosen: boolean;
  onClick: () => void;
}

const LanguageChip = ({ name, isChosen, onClick }: LanguageChipProps) =>
  name && (
    <Pressable className={styles.chip} aria-pressed={isChosen} onClick={onClick}>
      {name}
      {isChosen && <Icon name="assets/images/icon_delete_11.svg" width={11} color="var(--secondary)" />}
    </Pressable>
  );
