// The item that the next click on a page will place.
import { create } from 'zustand';
import type { FillSignKind } from '../../../shared/operations/annots';
import type { SignItem } from '../../../shared/requests';
import { NOTHING_CHOSEN, useAnnots } from '../../services/annotations/store/annotationStore';
import { useApp } from '../../state/store';

export const MODE = 'Fill & Sign';

export type SignKind = 'signature' | 'initials';
export type Placement =
  { kind: SignKind; item: SignItem } | { kind: 'text' } | { kind: Exclude<FillSignKind, SignKind | 'text'> };

export const usePlacing = create<{ placement: Placement | null }>(() => ({ placement: null }));

export function isModeOn(): boolean {
  return useApp.getState().mode === MODE;
}

/** Works from any mode. */
export function place(placement: Placement): void {
  useApp.setState({ mode: MODE, hand: false });
  useAnnots.setState(NOTHING_CHOSEN);
  usePlacing.setState({ placement });
}

/** Answers whether anything was being placed. */
export function finishPlacing(): boolean {
  if (!usePlacing.getState().placement) return false;
  usePlacing.setState({ placement: null });
  return true;
}
