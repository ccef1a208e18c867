// Lets each line stand where the engine has placed it, and reach as far as it will on the page.
import { IDEOGRAPH } from '../../../../shared/text/softEnds';
import type { TextSession } from '../session/TextSession';
import { stopVariable } from './editorNodes';
import { frameGeometry, heldShare } from './frameGeometry';
import type { LineFit, Row } from './shownLines';
import type { StyledText } from './styledText';

/** In text sizes. When a stand-in's letters are wider or narrower by more, they are drawn narrower or wider instead. */
const MOST_TAKEN_FROM_A_SPACE = 0.08;
const MOST_GIVEN_TO_A_SPACE = 0.15;
/** As a share of the line: what two ways of rounding may come to. */
const CLOSE = 0.01;
/** How far a line that is being typed may reach out, as a share of the frame, before it wraps. */
const MOST_OVERHANG = 0.12;
/** Letters that join must not be pulled apart. */
const JOINED_LETTERS = /[\u0590-\u08ff\ufb1d-\ufefc]/;

export function fitLines(editor: HTMLElement, session: TextSession, rows: Row[], scale: number): void {
  const elements = [...editor.children] as HTMLElement[];
  const { width, grows } = frameGeometry(session);
  const room = width * scale;
  const isRightToLeft = session.paragraph?.direction === 'rtl';
  // All are measured in one layout: unwrapped, unfitted, and without the blanks at their ends.
  editor.classList.add('measured');
  for (const element of elements) element.style.cssText = '';
  const widths = elements.map(element => parseFloat(getComputedStyle(element).width));
  const tabs = elements.map((element, index) => tabWidths(element, scale, leadOf(session.content, rows[index]!.from)));
  editor.classList.remove('measured');

  rows.forEach(({ line, from }, index) => {
    const element = elements[index]!;
    const stops = tabs[index]!;
    const natural = stops.reduce((sum, tab) => sum + tab.pixels, widths[index]!);
    for (const { variable, pixels } of stops) element.style.setProperty(variable, `${pixels}px`);
    const keepsWhole = line?.width !== undefined || natural <= (1 + MOST_OVERHANG) * room;
    element.style.whiteSpace = line && keepsWhole ? 'pre' : 'pre-wrap';
    if (!line) return;
    // What is too long would always reach out at the line's end, also where that is what holds it.
    const overhang = grows || !keepsWhole || line.width !== undefined ? 0 : Math.max(0, natural - room);
    element.style.left = `${line.shift * scale - heldShare(session) * overhang}px`;
    element.style.marginTop = `${line.drop * scale}px`;
    // Wider spaces would push its words off their stops, unless the only one is behind an item's number.
    const firstSpace = from + element.textContent.indexOf(' ');
    if (stops.length > 1 || (stops.length === 1 && session.content.marks[firstSpace]?.stop === undefined)) {
      // An amount behind the last tab grows towards it.
      const { variable, pixels } = stops.at(-1)!;
      const excess = line.width === undefined ? 0 : Math.max(0, natural - line.width * scale);
      element.style.setProperty(variable, `${Math.max(0, pixels - excess)}px`);
      return;
    }
    if (line.width !== undefined) {
      const spaces = element.textContent.trimEnd().split(' ').length - 1 - stops.length;
      line.fit = fitTo(element.textContent, spaces, line.width - natural / scale, natural / scale, session);
    }
    applyFit(element, line.fit, scale, isRightToLeft);
  });
}

function fitTo(text: string, spaces: number, missing: number, natural: number, { style, alignment }: TextSession): LineFit {
  const perSpace = missing / (spaces || 1) / style.size;
  // Such lines are filled between the letters, and have few spaces.
  const isIdeographic = IDEOGRAPH.test(text);
  const isClose = Math.abs(missing) <= CLOSE * natural;
  const spoilsSpaces = perSpace < -MOST_TAKEN_FROM_A_SPACE || (perSpace > MOST_GIVEN_TO_A_SPACE && alignment !== 'justified');
  if (!isClose && spoilsSpaces && !isIdeographic) return { stretch: 1 + missing / natural };
  if (spaces > 0 && !isIdeographic) return { word: missing / spaces };
  return text && !JOINED_LETTERS.test(text) ? { letter: missing / text.length } : {};
}

function applyFit({ style }: HTMLElement, fit: LineFit = {}, scale: number, isRightToLeft: boolean): void {
  const { word = 0, letter = 0, stretch = 1 } = fit;
  style.wordSpacing = `${word * scale}px`;
  style.setProperty('--fit-spacing', `${letter * scale}px`);
  if (stretch === 1) return;
  Object.assign(style, {
    width: `${100 / stretch}%`,
    scale: `${stretch} 1`,
    transformOrigin: isRightToLeft ? 'right' : 'left',
  });
}

/** How far a tab before its first letter has moved a line, which is shown from that letter on. */
function leadOf({ text, marks }: StyledText, from: number): number {
  const first = from + text.slice(from).search(/\S/);
  return /(^|[\n\u2028]) +$/.test(text.slice(0, first)) ? (marks[first - 1]?.stop ?? 0) : 0;
}

/** By how much each space before a stop must be widened, in a line that is laid out without that. */
function tabWidths(line: HTMLElement, scale: number, lead: number): { variable: string; pixels: number }[] {
  let added = 0;
  return [...line.querySelectorAll<HTMLElement>('[data-stop]')].map(space => {
    const stop = Number(space.dataset.stop);
    const pixels = Math.max(0, (stop - lead) * scale - (space.offsetLeft + space.offsetWidth - line.offsetLeft) - added);
    added += pixels;
    return { variable: stopVariable(stop), pixels };
  });
}
