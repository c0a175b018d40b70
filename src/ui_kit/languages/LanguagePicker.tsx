import { observer } from 'mobx-react-lite';
import { useMemo, useRef, useState } from 'react';
import { groupByLetter } from '@/app/texts/indexLetter';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { SheetHandle } from '../dialogs/SheetHandle';
import { showToast } from '../feedback/overlay';
import { restartDoubleTapTime } from '../gestures/doubleTaps';
import { Icon } from '../images/Icon';
import { SearchField } from '../inputs/SearchField';
import { LetterIndex } from '../lists/LetterIndex';
import { EmptyPlaceholder } from '../placeholders/EmptyPlaceholder';
import { KeywordHighlightText } from '../richtext/KeywordHighlightText';
import styles from './LanguagePicker.module.css';
import { findLanguages, type SpokenLanguage, spokenLanguages } from './languages';

const MAX_LANGUAGES = 5;

/** The labels depend on whether the picker has its own page or is in a bottom sheet. */
const variants = {
  page: { hint: 'searchLanguages', maxQueryLength: 10, limitReached: 'selectionLimit' },
  sheet: { hint: 'searchMap', maxQueryLength: 20, limitReached: 'languageLimit' },
} as const;

interface LanguagePickerProps {
  /** Language ids, in the order in which the user chose them. */
  chosen: readonly number[];
  onChange: (chosen: number[]) => void;
  /** True on a page of its own, false in a bottom sheet. */
  isPage?: boolean;
}

/** Lets the user choose up to five languages, by searching or from an alphabetical list. */
export const LanguagePicker = observer(function LanguagePicker(props: LanguagePickerProps) {
  const { chosen, onChange, isPage = false } = props;
  const variant = variants[isPage ? 'page' : 'sheet'];
  const languages = spokenLanguages.get();
  const [searchText, setSearchText] = useState('');
  const query = searchText.trim();

  const add = (id: number) => {
    if (chosen.length < MAX_LANGUAGES) onChange([...chosen, id]);
    else showToast(t(variant.limitReached));
  };
  const addResult = (id: number) => {
    // Closes the results. The second tap of a double tap must not toggle a language in the list behind them.
    setSearchText('');
    restartDoubleTapTime();
    add(id);
  };
  const toggle = (id: number) => {
    if (chosen.includes(id)) onChange(chosen.filter((other) => other !== id));
    else add(id);
  };

  return (
    <div className={styles.picker} data-page={isPage} data-testid="language_picker">
      {!isPage && <SheetHandle />}
      <SearchField
        value={searchText}
        onChange={setSearchText}
        hint={t(variant.hint)}
        maxLength={variant.maxQueryLength}
        round
      />
      {query ? (
        // The key resets the scroll position for each new query.
        <SearchResults
          key={query}
          query={query}
          languages={languages.filter(({ id }) => !chosen.includes(id))}
          onTap={addResult}
        />
      ) : (
        <LanguageList languages={languages} chosen={chosen} onTap={toggle} />
      )}
    </div>
  );
});

interface SearchResultsProps {
  query: string;
  languages: readonly SpokenLanguage[];
  onTap: (id: number) => void;
}

function SearchResults({ query, languages, onTap }: SearchResultsProps) {
  const results = findLanguages(query, languages);
  return (
    <div className={styles.list} data-scroller>
      {results.map(({ id, name }) => (
        <Pressable key={id} className={styles.result} press="row" onClick={() => onTap(id)}>
          <KeywordHighlightText text={name} keyword={query} />
        </Pressable>
      ))}
      {results.length === 0 && <EmptyPlaceholder />}
    </div>
  );
}

interface LanguageListProps {
  languages: readonly SpokenLanguage[];
  chosen: readonly number[];
  onTap: (id: number) => void;
}

/** Lists the chosen languages first, and then all languages grouped by first letter. */
const LanguageList = observer(function LanguageList({ languages, chosen, onTap }: LanguageListProps) {
  const list = useRef<HTMLDivElement>(null);
  const groups = useMemo(() => groupByLetter(languages), [languages]);
  const chosenLanguages = chosen.flatMap((id) => languages.find((language) => language.id === id) ?? []);
  const renderChip = ({ id, name }: SpokenLanguage) => (
    <LanguageChip key={id} name={name} isChosen={chosen.includes(id)} onClick={() => onTap(id)} />
  );
  return (
    <>
      <div ref={list} className={styles.list} data-scroller>
        {chosen.length > 0 && (
          <>
            <h2 className={styles.title}>{t('languagesSelected')}</h2>
            <div className={styles.chosen}>{chosenLanguages.map(renderChip)}</div>
          </>
        )}
        <h2 className={styles.title}>{t('languagesAvailable')}</h2>
        {[...groups].map(([letter, group]) => (
          <section key={letter} data-letter={letter}>
            <h3 className={styles.letter}>{letter}</h3>
            {group.map(renderChip)}
          </section>
        ))}
      </div>
      <LetterIndex className={styles.index} letters={[...groups.keys()]} list={list} />
    </>
  );
});

interface LanguageChipProps {
  name: string;
  isChosen: boolean;
  onClick: () => void;
}

const LanguageChip = ({ name, isChosen, onClick }: LanguageChipProps) => (
  <Pressable className={styles.chip} aria-pressed={isChosen} onClick={onClick}>
    {name}
    {isChosen && <Icon name="assets/images/icon_delete_11.svg" width={11} color="var(--secondary)" />}
  </Pressable>
);
