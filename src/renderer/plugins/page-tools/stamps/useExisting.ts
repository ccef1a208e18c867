// The stamps of one kind that the document carries already, and whether the last of them is to be replaced.
import { useEffectEvent, useLayoutEffect, useState } from 'react';
import type { StampInfo, StampKind, StoredStampSpec } from '../../../../shared/operations/pageStamps';
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../../../services/pages/pageContext';
import { useAnswer } from '../parts/useAnswer';

export interface Existing {
  kind: StampKind;
  stamps: StampInfo[];
  current?: StampInfo;
  replace: boolean;
  setReplace(replace: boolean): void;
  replaceId?: string;
}

type StoredSpec<Kind> = Partial<Extract<StoredStampSpec, { kind: Kind }>>;

/** `prefill` is given the settings of the last stamp, once, when there is one. */
export function useExisting<Kind extends StampKind>(
  docId: string,
  kind: Kind,
  prefill: (stored: StoredSpec<Kind>) => void,
): Existing {
  const [replace, setReplace] = useState(true);
  const { value: all = [] } = useAnswer([docId], signal =>
    pageContext().engine.call('pages.listStamps', { docId }, { priority: PRIORITY.dialogFacts, signal }),
  );
  const stamps = all.filter(stamp => stamp.kind === kind);
  const current = stamps.at(-1);

  const takeSettings = useEffectEvent(() => current && prefill(current.spec as StoredSpec<Kind>));
  useLayoutEffect(() => void takeSettings(), [current]);

  return { kind, stamps, current, replace, setReplace, replaceId: replace ? current?.id : undefined };
}
