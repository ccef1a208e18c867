// What the window shows while no document is open.
import { Combine, FileDown, FileText, FolderOpen, History, Images, ShieldCheck } from 'lucide-react';
import type { RecentFile } from '../../shared/files';
import { execute } from '../app/execute';
import { useFrame } from '../app/frameStore';
import { openFiles } from '../app/openDocuments';
import { Button } from '../kit/Button';
import { formatDay } from '../kit/formatDate';
import { EmptyState } from '../kit/messages';
import { keys } from '../kit/shortcutHints';
import { host } from '../state/host';
import { toast } from '../state/ui';
import { Mark } from './Mark';
import './StartScreen.css';

const RECENT_ROWS = 5;

export function StartScreen() {
  return (
    <main className="start">
      <Welcome />
      <RecentDocuments />
    </main>
  );
}

function Welcome() {
  return (
    <section className="welcome">
      <Mark size={56} />
      <h1>
        Your documents.
        <br />
        Your workspace.
      </h1>
      <p className="muted">Read, arrange and work with your PDFs. Everything stays on your computer.</p>
      <Button className="primary large" onClick={() => execute('view.open')}>
        <FolderOpen />
        Open files
        <span className="shortcut">{keys('Ctrl+O')}</span>
      </Button>
      <div className="others">
        <Button className="large" onClick={combineFiles}>
          <Combine />
          Combine files
        </Button>
        <Button className="large" onClick={createFromImages}>
          <Images />
          Create PDF from images
        </Button>
      </div>
      <small className="muted">
        <ShieldCheck />
        Offline by design. No account needed.
      </small>
    </section>
  );
}

/** The commands are missing only when their plugins have failed to start. */
function combineFiles(): void {
  if (host.commands.has('organize.combine')) execute('organize.combine');
  else toast('Combine files will be added by the Organize package.');
}

function createFromImages(): void {
  execute(host.commands.has('export.imagesToPdf') ? 'export.imagesToPdf' : 'view.open');
}

function RecentDocuments() {
  const recent = useFrame(state => state.recent);
  return (
    <section className="recent" aria-label="Recent documents">
      <div className="panel-title">
        Recent documents
        <small className="muted">On this computer</small>
      </div>
      {recent?.length === 0 && <EmptyState icon={History}>No recent documents yet.</EmptyState>}
      <div>
        {recent?.slice(0, RECENT_ROWS).map(file => (
          <RecentRow key={file.handle} file={file} />
        ))}
      </div>
      <Button className="drop" onClick={() => execute('view.open')}>
        <FileDown className="large" />
        <span>
          Drop PDFs or images here
          <small className="muted">Or choose a file to get started</small>
        </span>
      </Button>
    </section>
  );
}

function RecentRow({ file }: { file: RecentFile }) {
  const date = formatDay(file.lastOpened);
  const kilobytes = Math.max(1, Math.round(file.size / 1024));
  return (
    <Button className="row" onClick={() => openFiles([file])}>
      <span className="picture">{file.thumbnail ? <img src={file.thumbnail} alt="" /> : <FileText className="large" />}</span>
      <span className="cut" title={file.name}>
        {file.name}
        <small className="muted">
          {date} · {kilobytes} KB
        </small>
      </span>
    </Button>
  );
}
