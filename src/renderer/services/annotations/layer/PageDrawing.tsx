// A drawing over a whole page, in the page's points.
import type { ComponentProps } from 'react';
import { pageSize } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';

export function PageDrawing({ page, ...props }: ComponentProps<'svg'> & { page: PageGeometry }) {
  return <svg className="annot-drawing" viewBox={`0 0 ${pageSize(page).join(' ')}`} preserveAspectRatio="none" {...props} />;
}
