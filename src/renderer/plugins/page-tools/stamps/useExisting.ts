// The stamps of one kind that the document carries already, and whether the last of them is to be replaced.
import { useEffect, useEffectEvent, useState } from 'react';
import type { StampInfo, StampKind, StoredStampSpec } from '../../../../shared/operations/pageStamps';
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../../../services/pages/pageContext';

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
  const [stamps, setStamps] = useState<StampInfo[]>([]);
  const [replace, setReplace] = useState(true);

  const take = useEffectEvent((found: StampInfo[]) => {
    setStamps(found);
    const last = found.at(-1);
    if (last) prefill(last.spec as StoredSpec<Kind>);
  });
  useEffect(() => {
    const asking = new AbortController();
    void pageContext()
      .engine.call('pages.listStamps', { docId }, { priority: PRIORITY.dialogFacts, signal: asking.signal })
      .catch(() => [])
      .then(all => asking.signal.aborted || take(all.filter(stamp => stamp.kind === kind)));
    return () => asking.abort();
  }, [docId, kind]);

  const current = stamps.at(-1);
  return { kind, stamps, current, replace, setReplace, replaceId: replace ? current?.id : undefined };
}
