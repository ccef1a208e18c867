// What an edit of objects costs beside the one reading of the page that it needs.
import { interpretPage } from '../../src/engine/content/interpretPage';
import type { ObjectAction } from '../../src/shared/operations/objects';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { startTestEngine } from '../support/testEngine';
import { median, timed, type Figures } from './measure';
import { PAGE_MODEL } from '../../src/engine/document/pageModel';

const OBJECTS = 33_000;
const ALIGNED = 200;
const ROUNDS = 5;

/**
 * 200 shapes to a row: index 201 is column 1 of row 1, moved to 2.9, 4.7. The 33,000 fill 165
 * rows, up to 577.1 across and 770.8 high. q and Q around a shape keep its matrix from adding to
 * that of the next.
 */
const shape = (index: number) =>
  `q .97 .24 -.24 .97 ${(index % 200) * 2.9} ${Math.floor(index / 200) * 4.7} cm .5 .2 .1 rg 0 0 m 1.25 2.5 l 2 3.1 4.2 3.3 5.5 0 c h B Q`;
/**
 * Takes the object in the middle, index 16,500, so that as much content lies before it as after
 * it.
 */
const moveOne = (ids: string[]): ObjectAction => ({ type: 'transform', ids: [ids[OBJECTS / 2]!], matrix: [1, 0, 0, 1, 3, 3] });
/**
 * The shift grows with the index, from 0 for the first object to 199 for the last, so the 200
 * objects need different matrices.
 */
const align = (ids: string[]): ObjectAction => ({
  type: 'transformMany',
  transforms: ids.slice(0, ALIGNED).map((id, index) => ({ id, matrix: [1, 0, 0, 1, 0, index] })),
});

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  const content = Array.from({ length: OBJECTS }, (_, index) => shape(index)).join('\n');
  const { docId } = await engine.open(pdfOfPages([{ content }]));
  // The ids are looked up before the timer starts, in the page as the previous edit left it. The
  // reading counts pages from 0, whereas the operation takes a page id, here 1.
  const editMs = (action: (ids: string[]) => ObjectAction) => {
    const ids = engine.context.reading(docId, 0, PAGE_MODEL).objects.map(({ id }) => id);
    return timed(() => engine.call('objects.edit', { docId, pageId: 1, action: action(ids) }));
  };
  // In turns, so that all three meet the same garbage and the same load.
  const rounds = [];
  // Nothing is undone between rounds, so each edit works on a page that already holds the earlier
  // ones.
  for (let round = 0; round < ROUNDS; round++) {
    const reading = await timed(() => interpretPage(engine.context.get(docId).pdf, 0));
    rounds.push({ reading, move: await editMs(moveOne), align: await editMs(align) });
  }
  // A `moveToReadingRatio` of 1.2 means that a move takes a fifth longer than one full reading of
  // the page. The inspection is timed once, after all the edits.
  return {
    moveOneOf33000Ms: median(rounds.map(({ move }) => move)),
    moveToReadingRatio: median(rounds.map(({ move, reading }) => move / reading)),
    align200ToMoveRatio: median(rounds.map(round => round.align / round.move)),
    inspect33000Ms: await timed(() => engine.call('objects.inspect', { docId, pageId: 1 })),
  };
}
