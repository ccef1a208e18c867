// A page's picture: the base image, and the tiles over the part that is seen.
import { useLayoutEffect, useRef, useState } from 'react';
import type { Rect } from '../../../shared/pageSpaces';
import { tilesOver, type ImagePlan } from './imagePlan';
import type { PageVersion } from './pageImages';
import { TileLayer } from './TileLayer';
import { useBaseImage, type Upkeep } from './useBaseImage';

export function usePagePicture(page: PageVersion, plan: ImagePlan, seen: Rect<'shown'>, upkeep: Upkeep) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const tiles = useRef<HTMLDivElement>(null);
  const layer = useRef<TileLayer>(undefined);
  const [tilesComplete, setTilesComplete] = useState(false);
  const { held, failed, slow = false } = useBaseImage(canvas, page, plan, upkeep);
  const baseIsSharp = held?.page === page && held.factor === plan.sharp;

  useLayoutEffect(() => {
    const created = (layer.current = new TileLayer(tiles.current!, setTilesComplete));
    return () => created.clear();
  }, []);

  useLayoutEffect(() => {
    if (!upkeep.draw || failed) layer.current!.clear();
    else if (plan.tiled) layer.current!.show(page, plan.sharp, tilesOver(page, seen, plan.sharp));
    else if (baseIsSharp) layer.current!.clear();
    // After zooming out, the last tiles stand in until the whole image has come.
    else layer.current!.freeze();
  });

  const sharp = plan.tiled ? tilesComplete && held?.page === page : baseIsSharp;
  return { canvas, tiles, painted: held !== undefined, sharp, slow, failed };
}
