// The row in which the files are chosen whose pages come in.
import { Button } from '../../../kit/Button';
import { Field } from '../../../kit/forms';
import { pickFiles, type FileToInsert } from '../../../services/pages/commands/sourceFiles';
import { FileName } from '../parts/FileList';

interface FileFieldProps {
  label: string;
  files: FileToInsert[];
  /** Only with at least one file that could be read. */
  onChange(files: FileToInsert[]): void;
}

export function FileField({ label, files, onChange }: FileFieldProps) {
  async function choose(): Promise<void> {
    const chosen = await pickFiles();
    if (chosen.length) onChange(chosen);
  }

  return (
    <Field label={label}>
      <div className="inline">
        <Button onClick={choose}>Choose…</Button>
        {files.length ? (
          <FileName name={files.map(file => file.name).join(', ')} />
        ) : (
          <span className="muted">No file chosen</span>
        )}
      </div>
    </Field>
  );
}
