// Gives the pages what no single one can tell: the body's look, header and footer, headings and lists.
import type { PageLayout, WordPicture, WordRun } from '../../../shared/word/pageLayout';
import { BLACK } from '../../base/colours';
import { commonest, toHalfPoints } from '../../base/numbers';
import { isSamePicture, paragraphsOf } from '../measures/blocks';
import { hasInk, inkCount, runsOf } from '../measures/texts';
import { wordFont } from '../scan/wordFonts';
import { SHORT_DOCUMENT } from './findRunningLines';
import { takeFootnotes } from './footnotes';
import { headings, lookOf, type WordLook } from './headings';
import { joinRunningText } from './joinRunningText';
import { lists, type ShapedList } from './lists';
import { pinBesideRunning, pinFeet } from './pinBesideRunning';
import { takeRunningLines, type RunningParts } from './runningLines';

export interface ShapedDocument extends RunningParts {
  pages: PageLayout[];
  /** What lies behind every page. */
  ground?: WordPicture[];
  body: WordLook;
  /** For the levels that occur, from the first. */
  headings: WordLook[];
  lists: ShapedList[];
}

/** Changes the pages. */
export function shapeDocument(pages: PageLayout[]): ShapedDocument {
  const body = bodyLook(pages);
  const ground = takeSharedGround(pages);
  const running = takeRunningLines(pages);
  pinBesideRunning(pages, running);
  takeFootnotes(pages, body.size);
  if (pages.length < SHORT_DOCUMENT) pinFeet(pages, body.size);
  joinRunningText(pages);
  // Headings come before lists, so that a numbered heading is no list item.
  return { pages, body, ground, ...running, headings: headings(pages, body), lists: lists(pages) };
}

/** On a page it would go with the paragraph that holds it. In the header it stays. */
function takeSharedGround(pages: PageLayout[]): WordPicture[] | undefined {
  const [first, ...others] = pages;
  const ground = first?.ground;
  const isShared = ({ ground: own = [] }: PageLayout) =>
    own.length === ground?.length && own.every((picture, index) => isSamePicture(picture, ground[index]!));
  if (!ground || !others.length || !others.every(isShared)) return undefined;
  for (const page of pages) delete page.ground;
  return ground;
}

function bodyLook(pages: PageLayout[]): WordLook {
  const runs = pages.flatMap(paragraphsOf).flatMap(runsOf).filter(hasInk);
  const keyOf = ({ size, font, color }: WordRun) =>
    [toHalfPoints(size), font, color.map(channel => Math.round(channel * 20))].join();
  const main = commonest(runs, keyOf, run => inkCount(run.text));
  return main ? lookOf(main) : { size: 11, ...wordFont(), bold: false, color: BLACK };
}
