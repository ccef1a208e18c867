// "Find and redact": looks for a text, a pattern or common kinds of personal data, and marks the results that are chosen.
import { SearchX } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  SPELLED_OTHERWISE,
  type FindSpec,
  type RedactFindProgress,
  type RedactionFindResult,
  type RedactionHit,
} from '../../../../shared/operations/redact';
import { pagesText } from '../../../../shared/inWords';
import { brokenPagesText, pageCountText, plural } from '../../../../shared/plural';
import { mayOpenDialog } from '../../../app/mayOpenDialog';
import { wasCancelled } from '../../../engine-client/errors';
import type { PluginContext } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { useAttempt } from '../../../kit/dialogs/useAttempt';
import { errorText } from '../../../kit/errorText';
import { Progress } from '../../../kit/forms';
import { EmptyState, ErrorText, Note, Notice, Tag } from '../../../kit/messages';
import { queueOf } from '../../../state/engine';
import { tabFor, useApp } from '../../../state/store';
import { applyRedactions } from './ApplyForm';
import { FindQuestion, FIRST_QUESTION, nameOf, specOf } from './FindQuestion';
import { HiddenWordsNotice } from './HiddenWordsNotice';
import { pagesAmong, RowList } from './RowList';

export async function findAndRedact(context: PluginContext, docId: string): Promise<void> {
  if (!(await mayOpenDialog(docId))) return;
  const render = (close: FindFormProps['close']) => <FindForm context={context} docId={docId} close={close} />;
  if (await openDialog<boolean>('Find and redact', render, { wide: true }))
    await applyRedactions(context, docId, { areFound: true });
}

/** What was found, and what it answers. Hits that are spelled otherwise come first, where they are noticed. */
interface Answer extends Omit<RedactionFindResult, 'otherwise'> {
  spec: FindSpec;
}

const isOtherwise = (hit: RedactionHit) => hit.label === SPELLED_OTHERWISE;
/** "Martin? Simon" is hardly Martin Simon, but "Dr. Simon" is one person. Whoever means it ticks it. */
function isInTwoSentences(hit: RedactionHit, index: number, hits: RedactionHit[]): boolean {
  // Where a line ends between them, each is a hit.
  const [before, after] = [hits[index - 1], hits[index + 1]];
  const first = before && !before.after && !hit.before ? before.text : '';
  const last = after && !hit.after && !after.before ? after.text : '';
  return /(?:[!?;]|\p{Ll}{4}\.)\s+\p{Lu}/u.test(`${first} ${hit.text} ${last}`);
}

interface FindFormProps {
  context: PluginContext;
  docId: string;
  /** With true, the marks are to be applied at once. */
  close(apply?: boolean): void;
}

function FindForm({ context: { engine, ui }, docId, close }: FindFormProps) {
  const [question, setQuestion] = useState(FIRST_QUESTION);
  const [found, setFound] = useState<Answer>();
  const [excluded, setExcluded] = useState<ReadonlySet<string>>(new Set());
  const [progress, setProgress] = useState<{ done: number; total: number }>();
  const { busy, error, setError, attempt } = useAttempt(ui.toast);
  const underWay = useRef<AbortController>(undefined);
  const asked = useRef<FindSpec>(undefined);
  const revision = useApp(() => tabFor(docId)?.info.revision);
  useEffect(() => () => underWay.current?.abort(), []);
  // After a change, as by a command of the palette, the same places may hold other words.
  const searchAgain = useEffectEvent(() => asked.current && !busy && void search(asked.current));
  useEffect(() => {
    // A reopen is told just before the search that has caused it is answered.
    const answered = setTimeout(() => searchAgain());
    return () => clearTimeout(answered);
  }, [revision]);
  // The results of the search before are out of sight while another runs, so none of them is chosen.
  const chosen = (!progress && found?.hits.filter(hit => !excluded.has(hit.id))) || [];

  async function search(spec: FindSpec): Promise<void> {
    underWay.current?.abort();
    asked.current = spec;
    const run = (underWay.current = new AbortController());
    const onProgress = (data: unknown) => {
      const { page, pages } = data as RedactFindProgress;
      if (!run.signal.aborted) setProgress({ done: page, total: pages });
    };
    setError('');
    setProgress({ done: 0, total: 0 });
    try {
      const { otherwise = [], ...result } = await engine.call('redact.find', { docId, spec }, { signal: run.signal, onProgress });
      if (run.signal.aborted) return;
      setFound({ spec, ...result, hits: [...otherwise, ...result.hits] });
      setExcluded(new Set(otherwise.filter(isInTwoSentences).map(({ id }) => id)));
    } catch (failure) {
      if (underWay.current === run && !wasCancelled(failure)) {
        // A pattern that has hung would do so again.
        asked.current = undefined;
        setFound(undefined);
      }
      if (!run.signal.aborted) setError(errorText(failure));
    } finally {
      if (underWay.current === run) setProgress(undefined);
    }
  }

  /** The results of the question before must not be marked for the new one. */
  function changeQuestion(changed: typeof question): void {
    underWay.current?.abort();
    asked.current = undefined;
    setQuestion(changed);
    setFound(undefined);
    setError('');
  }

  function ask(): void {
    const spec = specOf(question);
    if (spec) void search(spec);
    else setError(question.mode === 'presets' ? 'Choose at least one pattern.' : 'Enter text to find.');
  }

  const mark = (apply: boolean) =>
    attempt(async () => {
      const hits = chosen.map(({ pageId, quads }) => ({ pageId, quads }));
      await queueOf(docId).change(() => engine.call('redact.markHits', { docId, hits }));
      ui.toast(
        `Marked ${plural(chosen.length, 'result')} for redaction.${apply ? '' : ' Choose Apply redactions to remove them.'}`,
      );
      close(apply);
    });

  return (
    <>
      <div className="body">
        <FindQuestion question={question} isAnswered={chosen.length > 0} onChange={changeQuestion} onAsk={ask} />
        {progress && <Progress label="Searching pages" {...progress} onCancel={() => underWay.current?.abort()} />}
        {found && !progress && <Results docId={docId} found={found} excluded={excluded} onExclude={setExcluded} />}
        {chosen.length > 0 && (
          <Note>
            Selected results are on {pageCountText(pagesAmong(chosen))}. Marks can be reviewed before anything is removed.
          </Note>
        )}
      </div>
      <footer>
        <ErrorText>{error}</ErrorText>
        {/* The "Cancel" above it ends the search alone. */}
        <Button onClick={() => close()}>{progress ? 'Close' : 'Cancel'}</Button>
        <Button disabled={busy || !chosen.length} onClick={() => mark(false)}>
          Mark {chosen.length ? plural(chosen.length, 'result') : 'results'}
        </Button>
        <Button className="primary" disabled={busy || !chosen.length} onClick={() => mark(true)}>
          Mark and apply
        </Button>
      </footer>
    </>
  );
}

interface ResultsProps {
  docId: string;
  found: Answer;
  excluded: ReadonlySet<string>;
  onExclude(ids: ReadonlySet<string>): void;
}

function Results({ docId, found: { spec, hits, truncated, broken, outside, blocked }, excluded, onExclude }: ResultsProps) {
  function toggle(id: string): void {
    const next = new Set(excluded);
    if (!next.delete(id)) next.add(id);
    onExclude(next);
  }

  const otherwise = hits.filter(isOtherwise).length;
  return (
    <>
      {hits.length > 0 ? (
        <div className="inline redaction-head">
          <h3 className="panel-title" role="status">
            {plural(hits.length, 'result')} for {nameOf(spec)} on {pageCountText(pagesAmong(hits))}
            {otherwise > 0 && `, ${otherwise < hits.length ? `${otherwise} ` : ''}spelled otherwise`}
          </h3>
          <Button className="link" onClick={() => onExclude(new Set())}>
            Select all
          </Button>
          <Button className="link" onClick={() => onExclude(new Set(hits.map(hit => hit.id)))}>
            Select none
          </Button>
        </div>
      ) : (
        <div role="status">
          <EmptyState icon={SearchX}>
            No results for {nameOf(spec)}
            {blocked.length > 0 && ' on the pages that could be searched'}.
          </EmptyState>
        </div>
      )}
      {blocked.length > 0 && (
        <Notice>
          Not searched: {pagesText(blocked)}, too complex to show. Look there with another program before you share the file.
        </Notice>
      )}
      <HiddenWordsNotice docId={docId} isAnswered={hits.length > 0} />
      {broken > 0 && <Notice>{brokenPagesText(broken)}. Other programs may show more of it.</Notice>}
      {outside > 0 && (
        <Notice>
          {pageCountText(outside)} {outside === 1 ? 'holds' : 'hold'} text outside the crop, which is not searched. “Crop pages”
          with “Remove the cropped content permanently” takes it away.
        </Notice>
      )}
      {truncated && <Notice>Only the first {hits.length} results are shown. Narrow the search to see the rest.</Notice>}
      {hits.length > 0 && (
        <RowList label="Results" items={hits}>
          {hit => (
            <label>
              <input type="checkbox" checked={!excluded.has(hit.id)} onChange={() => toggle(hit.id)} />
              <small className="muted">Page {hit.pageIndex + 1}</small>
              <HitText hit={hit} />
              {(spec.kind === 'presets' || isOtherwise(hit)) && <small className="muted">{hit.label}</small>}
              {hit.isCovered && <Tag>not visible</Tag>}
            </label>
          )}
        </RowList>
      )}
    </>
  );
}

function HitText({ hit: { before, text, after } }: { hit: RedactionHit }) {
  return (
    <span className="cut" dir="auto" title={before + text + after}>
      {before && `…${before}`}
      <mark>{text}</mark>
      {after && `${after}…`}
    </span>
  );
}
