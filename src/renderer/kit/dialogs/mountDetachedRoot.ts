// Draws outside the window's own tree of components.
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import type { Dispose } from '../../host/types';

/** Draws `content` in a new element at the end of the body. Answers the function that takes both away. */
export function mountDetachedRoot(content: ReactNode, className: string): Dispose {
  const element = document.body.appendChild(Object.assign(document.createElement('div'), { className }));
  const root = createRoot(element);
  root.render(content);
  return () => {
    root.unmount();
    element.remove();
  };
}
