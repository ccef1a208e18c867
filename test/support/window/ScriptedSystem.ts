// Stands in for the system's programs (zenity, lp, xdg-open…) of a running application, so that a test can answer its dialogs.
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { FakeDialogs } from '../../../src/desktop/fake/FakeDialogs';

interface Call {
  program: string;
  args: string[];
  /** Base64. */
  input: string;
}
interface Reply {
  code: number;
  output?: string;
  complaint?: string;
}

export interface PrintedJob {
  printer: string;
  copies: number;
  options: string[];
  pdf: Buffer;
}

const PROGRAMS = ['zenity', 'lp', 'lpstat', 'xdg-open', 'gdbus'];
const CANCELLED: Reply = { code: 1 };

/** Hands its arguments and input to the test, and does as the reply says. */
const standIn = (socket: string) => `#!${process.execPath}
const { readFileSync } = require('node:fs');
const program = require('node:path').basename(__filename);
const call = { program, args: process.argv.slice(2), input: program === 'lp' ? readFileSync(0, 'base64') : '' };
const connection = require('node:net').connect(${JSON.stringify(socket)}).end(JSON.stringify(call));
require('node:stream/consumers').json(connection).then(({ code, output = '', complaint = '' }) => {
  process.stdout.write(output);
  process.stderr.write(complaint);
  process.exitCode = code;
});
`;

export class ScriptedSystem {
  /** Push answers before the dialogs open: `dialogs.answers.save.push(path)`. A dialog without one fails. */
  readonly dialogs = new FakeDialogs();
  /** The question for the printer is answered with `choice`, or cancelled without one. */
  readonly printer = { names: ['Office'], choice: 'Office' as string | undefined, jobs: [] as PrintedJob[] };
  readonly openedLinks: string[] = [];
  readonly shownInFolder: string[] = [];

  private readonly folder = mkdtempSync(join(tmpdir(), 'pellix-system-'));
  private readonly server = createServer({ allowHalfOpen: true }, connection => void this.serve(connection));

  /** Answers the PATH under which the stand-ins are found first. */
  async start(): Promise<string> {
    const socket = join(this.folder, 'socket');
    for (const program of PROGRAMS) writeFileSync(join(this.folder, program), standIn(socket), { mode: 0o755 });
    await once(this.server.listen(socket).unref(), 'listening');
    return this.folder + delimiter + process.env.PATH;
  }

  stop(): void {
    this.server.close();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async serve(connection: Socket): Promise<void> {
    connection.on('error', () => {}); // the application has taken its question back
    const reply = await json(connection.iterator({ destroyOnReturn: false }))
      .then(call => this.run(call as Call))
      .catch((error: Error): Reply => ({ code: 255, complaint: error.message }));
    connection.end(JSON.stringify(reply));
  }

  private async run({ program, args, input }: Call): Promise<Reply> {
    const after = (flag: string) => args.filter((_, index) => args[index - 1] === flag);
    if (program === 'zenity') return this.showDialog(args);
    if (program === 'lpstat') return { code: 0, output: args.includes('-e') ? this.printer.names.join('\n') : '' };
    if (program === 'xdg-open') this.openedLinks.push(args[0]!);
    if (program === 'gdbus') this.shownInFolder.push(fileURLToPath((JSON.parse(args.at(-2)!) as [string])[0]));
    if (program === 'lp') {
      const pdf = Buffer.from(input, 'base64');
      this.printer.jobs.push({ printer: after('-d')[0]!, copies: Number(after('-n')[0]), options: after('-o'), pdf });
    }
    return { code: 0 };
  }

  private async showDialog(args: string[]): Promise<Reply> {
    const has = (name: string) => args.includes(`--${name}`);
    const values = (name: string) => args.filter(arg => arg.startsWith(`--${name}=`)).map(arg => arg.slice(name.length + 3));
    const chosen = (output: string | undefined) => (output ? { code: 0, output: `${output}\n` } : CANCELLED);
    const [[title], [defaultPath], [separator]] = [values('title'), values('filename'), values('separator')];

    if (has('entry')) return chosen(this.printer.choice);
    if (has('directory')) return chosen(await this.dialogs.folder({ title, defaultPath }));
    if (has('save')) return chosen(await this.dialogs.save({ title, defaultPath }));
    if (has('file-selection')) return chosen((await this.dialogs.open({ title, multiple: has('multiple') })).join(separator));

    const [message = '', ...detail] = values('text')[0]!.split('\n\n');
    const extras = values('extra-button');
    const buttons = [...values('ok-label'), ...extras, ...values('cancel-label')];
    const type = (['info', 'warning', 'error'] as const).find(has) ?? 'question';
    const index = await this.dialogs.message({ type, message, detail: detail.join('\n\n'), buttons });
    return index === 0 ? { code: 0 } : { code: 1, output: extras[index - 1] };
  }
}
