// The window: shows the first page of the file that it was started with.
import { useEffect, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { FileDescriptor } from '../shared/files';
import { bridge } from './bridge';
import { createEngineClient } from './engine-client/createEngineClient';

const engine = createEngineClient();
const started = bridge.startup();

function FirstPage({ file }: { file: FileDescriptor }) {
  const canvas = useRef<HTMLCanvasElement>(null),
    [error, setError] = useState('');
  useEffect(() => {
    void (async () => {
      try {
        const bytes = await bridge.readFile(file.handle);
        const docId = `doc-${crypto.randomUUID()}`;
        const { pages } = await engine.call('core.open', { docId, bytes });
        const { bitmap, width, height } = await engine.call('core.render', {
          docId,
          pageId: pages[0]!.id,
          scale: 1,
          dpr: devicePixelRatio,
        });
        Object.assign(canvas.current!, { width, height });
        canvas.current!.getContext('bitmaprenderer')!.transferFromImageBitmap(bitmap!);
        document.title = `${file.name} - Pellix PDF`;
        requestAnimationFrame(() =>
          setTimeout(() => {
            document.documentElement.dataset.drawn = '';
          }),
        );
      } catch (failure) {
        setError((failure as Error).message);
      }
    })();
  }, [file]);
  return error ? <p role="alert">{error}</p> : <canvas ref={canvas} role="img" aria-label={`Page 1 of ${file.name}`} />;
}

function App() {
  const [file, setFile] = useState<FileDescriptor>();
  useEffect(() => {
    void started.then(({ files }) => setFile(files[0]));
    return bridge.onOpenFiles(files => setFile(files[0]));
  }, []);
  return file ? <FirstPage key={file.handle} file={file} /> : <p>Open a file to begin.</p>;
}

createRoot(document.getElementById('root')!).render(<App />);
