// GTK's dialog for files. Zenity shows the same one, but it never belongs to the window, and is lost behind it.
import { GTK } from './printDialog';
import { runProgram, type Outcome, type RunOptions } from './runProgram';

/** Answers nothing when zenity should show it: there is no window to belong to, or not every part of GTK that this needs. */
export async function showFileDialog(zenityArguments: string[], options: RunOptions): Promise<Outcome | undefined> {
  const isAttached = zenityArguments.some(argument => argument.startsWith('--attach='));
  if (!isAttached || !zenityArguments.includes('--file-selection')) return undefined;
  const showing = runProgram('/usr/bin/python3', ['-I', '-c', SCRIPT, ...zenityArguments], options);
  const outcome = await showing.catch(() => undefined);
  return outcome?.code === 0 || options.signal?.aborted ? outcome : undefined;
}

const SCRIPT = `${GTK}
given = [argument.partition('=')[::2] for argument in sys.argv[1:]]
asked = dict(given)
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

dialog.realize()
attach(dialog.get_window(), int(asked['--attach']))
if dialog.run() == Gtk.ResponseType.OK:
    sys.stdout.buffer.write(os.fsencode(asked['--separator'].join(dialog.get_filenames()) + '\\n'))
dialog.destroy()  # this keeps how its files are sorted, and whether it shows hidden ones
`;
