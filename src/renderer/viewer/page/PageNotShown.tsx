// What stands in place of a page, or of its thumbnail, that cannot be shown.
import { Hourglass, ImageOff, RotateCw } from 'lucide-react';
import { useState, type SyntheticEvent } from 'react';
import type { OnPage } from '../../../shared/operations/core';
import { NOT_SHOWN_TEXT } from '../../engine-client/errors';
import { classNames } from '../../kit/classNames';
import { notShownActions, usePageBlocked } from '../../state/notShown';
import { reportFailure } from '../../state/ui';
import './PageNotShown.css';

export type NotShownReason = 'too-complex' | 'undecodable' | 'failed';

const WORDS: Record<NotShownReason, string> = {
  'too-complex': 'This page is too complex to show',
  undecodable: NOT_SHOWN_TEXT,
  failed: 'This page could not be shown. The file itself is not changed.',
};

const goNoFurther = (event: SyntheticEvent) => event.stopPropagation();

export function PageNotShown({ docId, pageId, reason, small = false }: OnPage & { reason: NotShownReason; small?: boolean }) {
  const [retrying, setRetrying] = useState(false);
  const tooComplex = reason === 'too-complex';
  const Icon = tooComplex ? Hourglass : ImageOff;

  async function retry(click: SyntheticEvent) {
    goNoFurther(click);
    setRetrying(true);
    await notShownActions.retry(docId, pageId).catch(reportFailure);
    setRetrying(false);
  }

  return (
    <div role="status" className={classNames('page-not-shown', small && 'small')}>
      <div className="page-note">
        <Icon className={small ? undefined : 'large'} aria-hidden />
        <p>{small && !tooComplex ? 'Cannot be shown yet' : WORDS[reason]}</p>
        {tooComplex && (
          <button
            type="button"
            data-theme="light"
            title={WORDS[reason]}
            disabled={retrying}
            onClick={retry}
            onPointerDown={goNoFurther}
            onDoubleClick={goNoFurther}
          >
            {!small && <RotateCw aria-hidden />}
            Try again
          </button>
        )}
      </div>
    </div>
  );
}

/** For thumbnails. */
export function NotShownMark({ docId, pageId }: OnPage) {
  return usePageBlocked(docId, pageId) && <PageNotShown docId={docId} pageId={pageId} reason="too-complex" small />;
}
