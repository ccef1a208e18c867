// An address for bytes, such as a picture's, that lasts as long as a component shows them.
import { useEffect, useState } from 'react';

export function useObjectUrl(bytes: BlobPart | null | undefined, type: string): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!bytes) return;
    const made = URL.createObjectURL(new Blob([bytes], { type }));
    setUrl(made);
    return () => {
      setUrl(undefined);
      URL.revokeObjectURL(made);
    };
  }, [bytes, type]);
  return url;
}
