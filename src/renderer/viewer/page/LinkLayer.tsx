// A button over each link of a page. A press that moves selects the text below it; one that stays follows the link.
import { memo, type MouseEvent } from 'react';
import type { LinkInfo } from '../../../shared/operations/core';
import { bridge } from '../../bridge';
import { pctRect } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { hasStayed } from '../../kit/presses';
import { reportFailure } from '../../state/ui';
import { beginSelecting } from '../text/textSelection';
import { revealPage } from '../viewerHandle';

/** The 0-based index that a link inside the document leads to, when it leads anywhere. */
function targetOf({ page, uri }: LinkInfo): number | undefined {
  const number = /page=(\d+)/.exec(uri)?.[1];
  return page ?? (number === undefined ? undefined : Number(number) - 1);
}

/** An address inside the document, such as "#page=28&zoom=nan,90,56", tells a reader nothing. */
function tooltipOf(link: LinkInfo): string | undefined {
  if (link.external) return link.uri;
  const target = targetOf(link);
  return target === undefined ? undefined : `Go to page ${target + 1}`;
}

/** What a screen reader says. */
function nameOf(link: LinkInfo): string {
  const target = targetOf(link);
  if (link.external) return `Open link ${link.uri}`;
  return target === undefined ? 'Open link inside the document' : `Open link to page ${target + 1}`;
}

function follow(docId: string, link: LinkInfo, click: MouseEvent): void {
  if (link.external) return void bridge.openExternal(link.uri).catch(reportFailure);
  const target = targetOf(link);
  if (target === undefined) return;
  // Reading goes on from the target, not from a link that is out of view by then.
  click.currentTarget.closest<HTMLElement>('.viewer')?.focus({ preventScroll: true });
  revealPage(docId, target);
}

export const LinkLayer = memo(function LinkLayer({ page, links }: { page: PageGeometry; links: LinkInfo[] }) {
  function onClick(click: MouseEvent, link: LinkInfo): void {
    const isByKey = click.detail === 0;
    if (isByKey || hasStayed()) follow(page.docId, link, click);
  }

  return links.map((link, index) => (
    <button
      key={index}
      type="button"
      className="page-link"
      style={pctRect(page, link.bounds)}
      title={tooltipOf(link)}
      aria-label={nameOf(link)}
      onMouseDown={beginSelecting}
      onClick={click => onClick(click, link)}
    />
  ));
});
