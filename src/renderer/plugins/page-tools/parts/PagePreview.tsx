// The column that shows one page as a tool will leave it.
import type { ReactNode } from 'react';
import { PixelCanvas } from './pageImage';

interface PagePreviewProps {
  /** For screen readers. */
  name: string;
  /** In points. */
  page: { width: number; height: number };
  /** Pixels a point. */
  scale: number;
  picture?: { image: ImageData | undefined; label: string };
  caption: ReactNode;
  /** Lies on the paper. */
  children?: ReactNode;
}

export function PagePreview({ name, page, scale, picture, caption, children }: PagePreviewProps) {
  return (
    <figure className="page-preview" aria-label={name}>
      <div className="sheet" style={{ width: Math.round(page.width * scale), height: Math.round(page.height * scale) }}>
        {picture?.image && <PixelCanvas {...picture} />}
        {children}
      </div>
      <figcaption className="small muted">{caption}</figcaption>
    </figure>
  );
}
