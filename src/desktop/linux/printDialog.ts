// The desktop's own print dialog, with all that a queue offers. GTK shows it; it only asks, and prints nothing.
import type { Paper } from './papers';
import type { Outcome } from './runProgram';

export interface DialogQuestion {
  title: string;
  /** Chosen beforehand. */
  printer: string;
  copies: number;
  pageCount: number;
  /** In points, for the first page. Without it, the printer's usual one. */
  paper?: Paper;
  landscape: boolean;
}

export interface PrintChoice {
  printer: string;
  copies: number;
  /** Their places, in the order in which they are printed. */
  pages: number[];
  scale: number;
  landscape: boolean;
  /** By the name that the print system knows. */
  paper?: string;
  isReversed: boolean;
  /** For the print system, by their names: two-sided, trays, and whatever else the printer has. */
  options: Record<string, string>;
}

export function dialogArguments(question: DialogQuestion, windowId: number | undefined): string[] {
  return ['-I', '-c', SCRIPT, JSON.stringify({ ...question, windowId })];
}

/** Null when the user cancelled, undefined when no dialog came. */
export function choiceIn({ code, output }: Pick<Outcome, 'code' | 'output'>, pageCount: number): PrintChoice | null | undefined {
  if (code !== 0) return undefined;
  if (!output) return null;
  const { printer, ...chosen } = answerIn(output);
  if (!printer) return undefined;
  const isReversed = chosen.reverse === 'true';
  const options = Object.entries(chosen).flatMap(([name, value]) => (name.startsWith('cups-') ? [[name.slice(5), value]] : []));
  return {
    printer,
    copies: Number(chosen['n-copies'] ?? 1),
    pages: pagesIn(chosen, pageCount),
    scale: Number(chosen.scale ?? 100) / 100,
    landscape: chosen.orientation === 'landscape',
    paper: chosen.paper,
    isReversed,
    options: {
      ...Object.fromEntries(options),
      collate: chosen.collate ?? 'true',
      ...(isReversed && { outputorder: 'reverse' }),
    },
  };
}

/** Empty when something else was written. */
function answerIn(output: string): Record<string, string> {
  try {
    return { ...(JSON.parse(output) as Record<string, string>) };
  } catch {
    return {};
  }
}

function pagesIn(chosen: Record<string, string>, pageCount: number): number[] {
  const all = Array.from({ length: pageCount }, (_, index) => index);
  // Such as "0-2,4": the first page is 0. What was typed as "3-" comes as "2--1", and goes on to the last page.
  const ranges = [...(chosen['page-ranges'] ?? '').matchAll(/(\d+)(?:-(-?\d+))?/g)];
  const inRange = ([, first, last = first]: string[]) => all.slice(Number(first), Number(last) + 1 || undefined);
  const pages = chosen['print-pages'] === 'ranges' ? ranges.flatMap(inRange) : all;
  // "Even" and "odd" are sides that come out, which may hold several pages each.
  const [perSide, side] = [Number(chosen['number-up'] ?? 1), ['odd', 'even'].indexOf(chosen['page-set'] ?? '')];
  return side < 0 ? pages : pages.filter((_, index) => Math.floor(index / perSide) % 2 === side);
}

/** How a script begins that shows GTK's dialogs over the application's window. */
export const GTK = `
import json, os, sys, gi
sys.argv[0] = 'pellix-pdf'  # else some desktops call the program "-c"
gi.require_version('Gtk', '3.0')
from gi.repository import GObject, Gtk

def attach(window, owner):
    gi.require_version('GdkX11', '3.0')
    from gi.repository import GdkX11
    if isinstance(window, GdkX11.X11Window):
        window.set_transient_for(GdkX11.X11Window.foreign_new_for_display(window.get_display(), owner))
`;

const SCRIPT = `${GTK}
asked = json.loads(sys.argv[1])
Gtk.Settings.get_default().set_property('gtk-print-backends', 'cups')  # else it offers files, too

settings = Gtk.PrintSettings()
settings.set_printer(asked['printer'])
settings.set_n_copies(asked['copies'])
operation = Gtk.PrintOperation(job_name=asked['title'], n_pages=asked['pageCount'], embed_page_setup=True, print_settings=settings)

if 'paper' in asked:
    short, long = asked['paper']
    points = Gtk.Unit.POINTS
    papers = Gtk.PaperSize.get_paper_sizes(False)
    same = [paper for paper in papers if abs(paper.get_width(points) - short) < 3 and abs(paper.get_height(points) - long) < 3]
    setup = Gtk.PageSetup()
    setup.set_paper_size(same[0] if same else Gtk.PaperSize.new_custom('page', '%d x %d pt' % (short, long), short, long, points))
    if asked['landscape']:
        setup.set_orientation(Gtk.PageOrientation.LANDSCAPE)
    operation.set_default_page_setup(setup)

def answer(operation, context):
    setup = context.get_page_setup()
    paper = setup.get_paper_size()
    size = paper.get_width(Gtk.Unit.POINTS), paper.get_height(Gtk.Unit.POINTS)
    across = setup.get_orientation() in (Gtk.PageOrientation.LANDSCAPE, Gtk.PageOrientation.REVERSE_LANDSCAPE)
    chosen = {}
    operation.get_print_settings().foreach(lambda name, value, *_: chosen.update({name: value}))
    chosen['paper'] = paper.get_ppd_name() or 'Custom.%dx%d' % tuple(map(round, size))
    chosen['orientation'] = 'landscape' if across else 'portrait'
    print(json.dumps(chosen))
    operation.cancel()

def adopt(dialog):  # before it is shown: GNOME takes the keyboard from a dialog that is attached later
    preview = isinstance(dialog, Gtk.Dialog) and dialog.get_widget_for_response(Gtk.ResponseType.APPLY)
    if not preview: return True
    preview.connect_after('show', Gtk.Widget.hide)  # it would show an empty page
    preview.hide()
    if 'windowId' in asked: attach(dialog.get_window(), asked['windowId'])
    return False

operation.connect('begin-print', answer)
GObject.add_emission_hook(Gtk.Dialog, 'realize', adopt)
operation.run(Gtk.PrintOperationAction.PRINT_DIALOG, None)
`;
