// GTK's dialogs for files and questions. Zenity has the same, but most of its own belong to no window, and are lost behind ours.
import { GTK } from './printDialog';
import { runProgram, type Outcome, type RunOptions } from './runProgram';

/** Stands for the exit code 1, by which zenity means another button than the main one, and Python a fault. */
const OTHER_BUTTON = 3;

/** Answers nothing when zenity should show it: it has a field, or no window to belong to, or GTK lacks a part that this needs. */
export async function showGtkDialog(zenityArguments: string[], options: RunOptions): Promise<Outcome | undefined> {
  const [kind] = zenityArguments;
  const isAttached = zenityArguments.some(argument => argument.startsWith('--attach='));
  if (!isAttached || kind === '--entry') return undefined;
  const script = kind === '--file-selection' ? FILES : MESSAGE;
  const showing = runProgram('/usr/bin/python3', ['-I', '-c', script, ...zenityArguments], options);
  const outcome = await showing.catch(() => undefined);
  if (outcome?.code === OTHER_BUTTON) return { ...outcome, code: 1 };
  return outcome?.code === 0 || options.signal?.aborted ? outcome : undefined;
}

const START = `${GTK}
given = [argument.partition('=')[::2] for argument in sys.argv[1:]]
asked = dict(given)

def run(dialog):
    dialog.realize()
    attach(dialog.get_window(), int(asked['--attach']))
    return dialog.run()
`;

const MESSAGE = `${START}
extras = [label for option, label in given if option == '--extra-button']
dialog = Gtk.MessageDialog(title=asked['--title'], text=asked['--text'], message_type=sys.argv[1][2:], modal=True)
for index, label in enumerate(extras): dialog.add_button(label, index)
if '--cancel-label' in asked: dialog.add_button(asked['--cancel-label'], Gtk.ResponseType.CANCEL)
dialog.add_button(asked['--ok-label'], Gtk.ResponseType.OK)
dialog.set_default_response(Gtk.ResponseType.CANCEL if '--default-cancel' in asked else Gtk.ResponseType.OK)

answer = run(dialog)
if answer >= 0: print(extras[answer])
if answer != Gtk.ResponseType.OK: sys.exit(${OTHER_BUTTON})
`;

const FILES = `${START}
actions = Gtk.FileChooserAction
action = actions.SAVE if '--save' in asked else actions.SELECT_FOLDER if '--directory' in asked else actions.OPEN
dialog = Gtk.FileChooserDialog(
    title=asked['--title'], action=action, modal=True, do_overwrite_confirmation=True, select_multiple='--multiple' in asked,
    use_header_bar=Gtk.Settings.get_default().props.gtk_dialogs_use_header)
dialog.add_buttons('gtk-cancel', Gtk.ResponseType.CANCEL, 'gtk-ok', Gtk.ResponseType.OK)
dialog.set_default_response(Gtk.ResponseType.OK)

folder, name = os.path.split(asked.get('--filename', ''))
if folder: dialog.set_current_folder(folder)
if name: dialog.set_current_name(name)
for label, patterns in [value.split(' | ') for option, value in given if option == '--file-filter']:
    choice = Gtk.FileFilter()
    choice.set_name(label)
    for pattern in patterns.split(): choice.add_pattern(pattern)
    dialog.add_filter(choice)

def fit(dialog, _):  # GTK's usual size is too high for a small screen, and Xfce leaves the buttons beyond its end
    area = dialog.get_display().get_monitor_at_window(dialog.get_window()).get_workarea()
    width, height = dialog.get_size()
    if width > area.width or height > area.height:
        dialog.resize(min(width, area.width * 9 // 10), min(height, area.height * 9 // 10))

dialog.connect('map-event', fit)
if run(dialog) == Gtk.ResponseType.OK:
    sys.stdout.buffer.write(os.fsencode(asked['--separator'].join(dialog.get_filenames()) + '\\n'))
dialog.destroy()  # this keeps how its files are sorted, and whether it shows hidden ones
`;
