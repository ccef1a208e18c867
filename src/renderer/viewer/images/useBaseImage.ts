// Keeps a page's base canvas drawn: the quick image, then the sharp one. What it holds stays until something better has come.
import { useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { pageNotShown, wasCancelled, wasLost } from '../../engine-client/errors';
import { PRIORITY } from '../../engine-client/priorities';
import { errorText } from '../../kit/errorText';
import { toast } from '../../state/ui';
import type { NotShownReason } from '../page/PageNotShown';
import { emptyCanvas } from './canvas';
import type { ImagePlan } from './imagePlan';
import { cachedImage, renderImage, showImage, type PageImage, type PageVersion } from './pageImages';
import { announcePaint } from './paintEvent';
import { afterPageImages } from './rightOfWay';

const SLOW_AFTER_MS = 5000;

/** A picture that is neither drawn nor kept gives up its pixels. */
export interface Upkeep {
  draw: boolean;
  keep: boolean;
  /** A page that is only near the view lets those in it go first. */
  inView: boolean;
}

interface BaseImage {
  /** What the canvas holds. */
  held?: PageImage;
  failed?: NotShownReason;
  slow?: boolean;
}

/** The factors to draw in turn. The quick image never takes the place of a better one: that would look like a flash. */
function stepsFor(page: PageVersion, { quick, sharp, tiled }: ImagePlan, held?: PageImage): number[] {
  const holds = (factor: number) => held?.page === page && held.factor === factor;
  if (tiled) return held?.page === page && held.factor >= quick ? [] : [quick];
  if (holds(sharp)) return [];
  const hasStandIn = held && held.factor >= quick;
  return hasStandIn || cachedImage({ page, factor: sharp }) ? [sharp] : [quick, sharp];
}

export function useBaseImage(
  canvas: RefObject<HTMLCanvasElement | null>,
  page: PageVersion,
  plan: ImagePlan,
  { draw: active, keep, inView }: Upkeep,
) {
  const [state, setState] = useState<BaseImage>({});
  const held = useRef<PageImage>(undefined);
  const { quick, tiled } = plan;
  // Under tiles the base image is the same at every zoom, so a zoom leaves its call alone.
  const sharp = tiled ? quick : plan.sharp;
  const isInView = useEffectEvent(() => inView);

  useLayoutEffect(() => {
    if (!active) return;
    const run = new AbortController();
    const slowTimer = setTimeout(() => setState(now => ({ ...now, slow: true })), SLOW_AFTER_MS);
    setState(now => (now.failed || now.slow ? { held: now.held } : now));

    async function draw() {
      for (const factor of stepsFor(page, { quick, sharp, tiled }, held.current)) {
        const image = { page, factor };
        const priority = factor === sharp && !tiled ? PRIORITY.fullImage : PRIORITY.quickImage;
        if (!isInView() && !cachedImage(image)) await afterPageImages();
        if (run.signal.aborted) return;
        const bitmap = cachedImage(image) ?? (await renderImage(image, priority, run.signal));
        if (run.signal.aborted) return;
        showImage(canvas.current!, image, bitmap);
        clearTimeout(slowTimer);
        held.current = image;
        setState({ held: image });
        announcePaint(page);
      }
    }
    function fail(error: unknown) {
      if (run.signal.aborted || wasCancelled(error)) return;
      const reason = pageNotShown(error)?.reason;
      if (!reason && !wasLost(error)) toast(errorText(error));
      setState({ held: held.current, failed: reason ?? 'failed' });
    }
    void draw()
      .catch(fail)
      .finally(() => clearTimeout(slowTimer));

    return () => {
      clearTimeout(slowTimer);
      run.abort();
    };
  }, [canvas, page, quick, sharp, tiled, active]);

  const hasPixels = active || keep;
  useLayoutEffect(() => {
    if (!hasPixels) return;
    const element = canvas.current!;
    return () => {
      emptyCanvas(element);
      held.current = undefined;
      setState({});
    };
  }, [canvas, hasPixels]);

  return state;
}
