// What "Find and redact" is to look for.
import type { SyntheticEvent } from 'react';
import type { FindSpec } from '../../../../shared/operations/redact';
import { PRESETS, type PresetId } from '../../../../shared/redactionPresets';
import { Button } from '../../../kit/Button';
import { Check } from '../../../kit/forms';
import { SegmentedControl } from '../../../kit/groups';

interface Question {
  mode: FindSpec['kind'];
  query: string;
  caseSensitive: boolean;
  wholeWord: boolean;
  /** In the order in which they were ticked. */
  presets: PresetId[];
}

const MODES = { Text: 'literal', Pattern: 'regex', 'Common information': 'presets' } as const;
const MODE_NAMES = Object.keys(MODES) as (keyof typeof MODES)[];

export const FIRST_QUESTION: Question = {
  mode: 'literal',
  query: '',
  caseSensitive: false,
  wholeWord: false,
  presets: ['email'],
};

/** None while there is nothing to look for. */
export function specOf({ mode, query, caseSensitive, wholeWord, presets }: Question): FindSpec | undefined {
  if (mode === 'presets') return presets.length ? { kind: mode, presets } : undefined;
  if (!query.trim()) return undefined;
  return mode === 'regex' ? { kind: mode, pattern: query, caseSensitive } : { kind: mode, query, caseSensitive, wholeWord };
}

/** As it stands in a sentence: "the" in quotes, or the kinds of information, such as "dates and IBAN bank account numbers". */
export function nameOf(spec: FindSpec): string {
  if (spec.kind !== 'presets') return `"${spec.kind === 'regex' ? spec.pattern : spec.query}"`;
  const labels = PRESETS.filter(({ id }) => spec.presets.includes(id)).map(({ label }) => label);
  return new Intl.ListFormat('en-GB').format(
    labels.map(label => label.replace(/^[A-Z](?=[a-z])/, letter => letter.toLowerCase())),
  );
}

interface FindQuestionProps {
  question: Question;
  /** There are results, so that another button is the next one to press. */
  isAnswered: boolean;
  onChange(question: Question): void;
  onAsk(): void;
}

export function FindQuestion({ question, isAnswered, onChange, onAsk }: FindQuestionProps) {
  const { mode, query, caseSensitive, wholeWord, presets } = question;
  const change = (changed: Partial<Question>) => onChange({ ...question, ...changed });
  const find = (
    <Button type="submit" className={isAnswered ? undefined : 'primary'}>
      Find
    </Button>
  );

  function submit(event: SyntheticEvent): void {
    event.preventDefault();
    onAsk();
  }

  return (
    <form className="stack" onSubmit={submit}>
      <SegmentedControl
        label="Find"
        options={MODE_NAMES}
        value={MODE_NAMES.find(name => MODES[name] === mode)!}
        onChange={name => change({ mode: MODES[name] })}
      />
      {mode === 'presets' ? (
        <>
          <div className="pair">
            {PRESETS.map(({ id, label, example }) => (
              <Check
                key={id}
                label={label}
                help={example}
                checked={presets.includes(id)}
                onChange={isTicked => change({ presets: isTicked ? [...presets, id] : presets.filter(other => other !== id) })}
              />
            ))}
          </div>
          <div className="redaction-find">{find}</div>
        </>
      ) : (
        <div className="inline">
          <input
            autoFocus
            spellCheck={false}
            aria-label={mode === 'literal' ? 'Text to find' : 'Regular expression'}
            placeholder={mode === 'literal' ? 'Text to find' : 'Regular expression, for example \\d{6}'}
            value={query}
            onChange={event => change({ query: event.target.value })}
          />
          <Check label="Match case" checked={caseSensitive} onChange={isTicked => change({ caseSensitive: isTicked })} />
          {mode === 'literal' && (
            <Check label="Whole words" checked={wholeWord} onChange={isTicked => change({ wholeWord: isTicked })} />
          )}
          {find}
        </div>
      )}
    </form>
  );
}
