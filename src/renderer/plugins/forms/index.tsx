// Makes a document's form fields fillable in View mode, and tells when the document holds scripts, or shows no form at all.
import { lazy, Suspense } from 'react';
import { follow } from '../../app/follow';
import { askBeforePrinting } from '../../app/print/beforePrinting';
import { definePlugin } from '../../host/definePlugin';
import type { PageGeometry } from '../../host/types';
import { connectForms, fillable, onFormsLoaded, useForms } from '../../services/forms/formsStore';
import { settleTotals } from '../../services/forms/totals';
import { useApp } from '../../state/store';
import { takeBackToast } from '../../state/ui';

const FILL = 'forms.fill';
const SCRIPTS_NOTICE =
  'This document contains scripts. For your safety they never run here, so automatic formatting or checks in this form will not happen.';
const PLACEHOLDER_NOTICE =
  'This form can’t be shown or filled in here: its pages are made by a program inside the file (XFA), which never runs here.';

const FormsLayer = lazy(async () => ({ default: (await import('../../services/forms/layer/FormsLayer')).FormsLayer }));

function FillOverlay({ page }: { page: PageGeometry }) {
  return (
    <Suspense>
      <FormsLayer page={page} />
    </Suspense>
  );
}

export default definePlugin({
  id: 'forms',
  name: 'Forms',
  version: '1.0.0',
  activate(context) {
    const { tools, ui } = context;
    let isActive = true;

    function keepToolInStep(): void {
      const isWanted = isActive && useApp.getState().mode === 'View' && fillable();
      if (isWanted && tools.active() === null) tools.activate(FILL);
      if (!isWanted && tools.active() === FILL) tools.activate(null);
    }
    // By then the mode that is left has put its own tool away.
    const checkSoon = () => queueMicrotask(keepToolInStep);

    tools.register({ id: FILL, cursor: 'default', overlay: FillOverlay });
    const stops = [
      connectForms(context),
      askBeforePrinting(settleTotals),
      follow(({ mode, activeId }) => [mode, activeId], checkSoon),
      useForms.subscribe(checkSoon),
      // It would speak of the document that has come to the front.
      follow(
        ({ activeId }) => activeId,
        () => [SCRIPTS_NOTICE, PLACEHOLDER_NOTICE].forEach(takeBackToast),
      ),
      onFormsLoaded(() => {
        const { hasScripts, isPlaceholder } = useForms.getState();
        if (isPlaceholder) ui.toast(PLACEHOLDER_NOTICE);
        else if (hasScripts) ui.toast(SCRIPTS_NOTICE);
      }),
    ];
    return () => {
      isActive = false;
      for (const stop of stops.toReversed()) stop();
    };
  },
});
