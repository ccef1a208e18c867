// The commands of the Fill & Sign toolbar, in its order.
import {
  ArrowDownToLine,
  CalendarDays,
  Check,
  Dot,
  Layers,
  PenTool,
  RotateCcw,
  Signature,
  SquareDashed,
  Type,
  X,
} from 'lucide-react';
import type { FillSignKind } from '../../../shared/operations/annots';
import type { CommandSpec, PluginContext } from '../../host/types';
import { holdsValue, NO_FIELDS, setHighlight, useForms } from '../../services/forms/formsStore';
import { place, usePlacing } from './placing';

export function commands(context: PluginContext): CommandSpec[] {
  const activeId = () => context.documents.active()?.docId;
  /** Also while they are still being listed. */
  function hasFields(): boolean {
    const { docId, widgets } = useForms.getState();
    const active = activeId();
    return active !== undefined && (docId !== active || widgets.some(holdsValue));
  }
  const onFields = { enabled: hasFields, whyDisabled: () => NO_FIELDS };
  const asking = (action: keyof typeof import('./questions')) => async () => {
    const docId = activeId()!;
    await (await import('./questions'))[action](context, docId);
  };
  function toggleHighlight(): void {
    const highlight = !useForms.getState().highlight;
    setHighlight(highlight);
    context.ui.toast(highlight ? 'Form fields are highlighted.' : 'Field highlighting is off.');
  }
  return [
    { id: 'fillsign.sign', title: 'Sign', icon: Signature, ...placing('signature') },
    { id: 'fillsign.initials', title: 'Initials', icon: PenTool, ...placing('initials') },
    { id: 'fillsign.text', title: 'Add text', icon: Type, ...placing('text') },
    { id: 'fillsign.date', title: 'Add date', icon: CalendarDays, ...placing('date') },
    { id: 'fillsign.tick', title: 'Tick', icon: Check, ...placing('tick') },
    { id: 'fillsign.cross', title: 'Cross', icon: X, ...placing('cross') },
    { id: 'fillsign.dot', title: 'Dot', icon: Dot, ...placing('dot') },
    { id: 'fillsign.highlight', title: 'Highlight fields', icon: SquareDashed, ...onFields, run: toggleHighlight },
    { id: 'fillsign.reset', title: 'Reset form', icon: RotateCcw, ...onFields, run: asking('askAndReset') },
    { id: 'fillsign.flattenForm', title: 'Flatten form', icon: Layers, ...onFields, run: asking('askAndFlattenForm') },
    {
      id: 'fillsign.flattenItems',
      title: 'Flatten signatures and text',
      icon: ArrowDownToLine,
      run: asking('askAndFlattenItems'),
    },
  ];
}

function placing(kind: FillSignKind): Pick<CommandSpec, 'pressed' | 'run'> {
  return {
    pressed: () => usePlacing.getState().placement?.kind === kind,
    async run() {
      if (kind !== 'signature' && kind !== 'initials') return place({ kind });
      const item = await (await import('./signatures/chooseSignature')).chooseSignature(kind);
      if (item) place({ kind, item });
    },
  };
}
