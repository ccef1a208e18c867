// The figures of a list of pages, for measuring from outside.
import { useOrganize, type ThumbnailSurface } from '../store';

export function ListStats({ surface }: { surface: ThumbnailSurface }) {
  const renders = useOrganize(state => (surface === 'grid' ? state.renders : state.stripRenders));
  const rerenders = useOrganize(state => state.rerenders);
  const lastOpMs = useOrganize(state => state.lastOpMs?.toFixed(1));
  return (
    <output hidden className={`${surface}-stats`} data-renders={renders} data-rerenders={rerenders} data-last-op-ms={lastOpMs} />
  );
}
