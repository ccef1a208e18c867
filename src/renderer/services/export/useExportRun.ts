// An export that shows its progress in its dialog, and stops at Cancel and when the dialog closes.
import { useEffect, useRef, useState } from 'react';
import { wasCancelled } from '../../engine-client/errors';
import { errorText } from '../../kit/errorText';

export interface ExportProgress {
  label: string;
  done: number;
  total: number;
}

type Job = (signal: AbortSignal, show: (progress: ExportProgress) => void) => Promise<void>;

export function useExportRun() {
  const [progress, setProgress] = useState<ExportProgress>();
  const [error, setError] = useState('');
  const underWay = useRef<AbortController>(undefined);
  const cancel = () => underWay.current?.abort();
  useEffect(() => cancel, []);

  async function run(job: Job, onCancelled: () => void): Promise<void> {
    if (underWay.current) return;
    const { signal } = (underWay.current = new AbortController());
    setError('');
    try {
      await job(signal, setProgress);
    } catch (failure) {
      if (signal.aborted || wasCancelled(failure)) onCancelled();
      else setError(errorText(failure));
    } finally {
      underWay.current = undefined;
      setProgress(undefined);
    }
  }

  return { progress, error, setError, run, cancel };
}
