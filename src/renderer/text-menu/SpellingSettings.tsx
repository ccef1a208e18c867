// The Spelling section of the settings.
import './SpellingSettings.css';
import { useEffect, useRef, useState } from 'react';
import type { SpellingPatch, SpellingState } from '../../shared/requests';
import { bridge } from '../bridge';
import { Button } from '../kit/Button';
import { Check } from '../kit/forms';
import { Note } from '../kit/messages';

interface PartProps {
  state: SpellingState;
  change(patch: SpellingPatch): void;
}

/**
 * Holds the state for the whole section. The parts below keep none of their own: they draw what
 * they are given and report each change as a patch.
 */
export function SpellingSettings() {
  const [state, change] = useSpellingState();
  // Nothing is drawn until the state has come, nor if asking for it failed.
  if (!state) return null;
  return (
    <section aria-label="Spelling" className="spelling">
      <header>
        <h3 className="panel-title">Spelling</h3>
        {/* Beside the heading, so that no tick box moves away under the pointer. */}
        <small role="status">{state.awaitsRestart && 'Your change takes effect the next time you start Pellix PDF.'}</small>
      </header>
      <Check label="Check spelling as I type" checked={state.enabled} onChange={enabled => change({ enabled })} />
      <Languages state={state} change={change} />
      <AddedWords state={state} change={change} />
    </section>
  );
}

function Languages({ state: { source, enabled, languages }, change }: PartProps) {
  // Has to come before the check for an empty list, since the system's checker may come without
  // languages and that doesn't mean that dictionaries are missing.
  if (source === 'system')
    return <p className="muted">Your Mac checks the spelling, in the languages chosen in System Settings.</p>;
  if (!languages.length)
    return <p className="muted">The dictionaries are missing. Install Pellix PDF again to check spelling.</p>;

  // A patch carries the full list of ticked languages, not the difference: with "de" ticked,
  // ticking "fr" sends ["de", "fr"].
  const ticked = languages.filter(({ selected }) => selected).map(({ code }) => code);
  const tick = (code: string, isOn: boolean) =>
    change({ languages: isOn ? [...ticked, code] : ticked.filter(other => other !== code) });
  return (
    <>
      <fieldset disabled={!enabled} className="languages">
        <legend>Languages</legend>
        {languages.map(({ code, name, selected }) => (
          <Check key={code} label={name} checked={selected} onChange={isOn => tick(code, isOn)} />
        ))}
      </fieldset>
      <Note>
        {enabled && !ticked.length && 'Tick a language to check spelling. '}
        The dictionaries are installed with Pellix PDF. Nothing is fetched from the internet.
      </Note>
    </>
  );
}

function AddedWords({ state: { words }, change }: PartProps) {
  return (
    <fieldset className="words">
      <legend>Words you added</legend>
      {words.length ? (
        <ul className="list">
          {words.map(word => (
            <li key={word}>
              <span className="cut">{word}</span>
              <Button className="link end" aria-label={`Remove ${word}`} onClick={() => change({ removeWord: word })}>
                Remove
              </Button>
            </li>
          ))}
        </ul>
      ) : (
        <Note>None yet. To add a word, right-click it where it is marked and choose Add to dictionary.</Note>
      )}
    </fieldset>
  );
}

/** A change shows at once. Its answer counts only if no later change has been made, and a failure leaves what is shown. */
function useSpellingState(): [SpellingState | undefined, (patch: SpellingPatch) => void] {
  const [state, setState] = useState<SpellingState>();
  // The number of the latest change. As a ref it causes no render, and an answer that comes late
  // still reads the newest value.
  const changes = useRef(0);
  // This answer needs no number: until it arrives there are no controls to make a change with.
  useEffect(() => void bridge.spelling.get().then(setState, () => {}), []);

  function change(patch: SpellingPatch): void {
    const number = ++changes.current;
    // Patches the newest state and not the rendered one, so that changes in quick succession add
    // up.
    setState(shown => shown && patched(shown, patch));
    // If changes 1 and 2 are both under way, the answer to 1 finds the count at 2 and is ignored,
    // whichever comes first. Otherwise it would briefly bring back what change 2 has altered.
    bridge.spelling.set(patch).then(
      answer => number === changes.current && setState(answer),
      () => {},
    );
  }
  return [state, change];
}

/**
 * Foretells the state that a patch leads to. A field left out changes nothing, but an empty
 * `languages` is a value and unticks every row. `awaitsRestart` stays as it was until an answer
 * brings it.
 */
function patched(state: SpellingState, { enabled = state.enabled, languages, removeWord }: SpellingPatch): SpellingState {
  return {
    ...state,
    enabled,
    languages: state.languages.map(row => ({ ...row, selected: languages?.includes(row.code) ?? row.selected })),
    words: state.words.filter(word => word !== removeWord),
  };
}
