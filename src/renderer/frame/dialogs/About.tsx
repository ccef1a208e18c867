// Which program this is, and which version.
import { useEffect, useState } from 'react';
import { bridge } from '../../bridge';
import { Button } from '../../kit/Button';
import { Mark } from '../Mark';

/** Nothing here is worth an error message. */
const ignore = () => {};

export function About() {
  const [version, setVersion] = useState('');
  useEffect(() => void bridge.appInfo().then(info => setVersion(info.version), ignore), []);
  return (
    <section className="about" aria-label="About Pellix PDF">
      <Mark size={40} />
      <div>
        <strong>Pellix PDF {version}</strong>
        <p className="muted">Free for everyone. Your files stay on your computer.</p>
        <Button className="link" onClick={() => bridge.checkForUpdates().catch(ignore)}>
          Check for updates
        </Button>
      </div>
    </section>
  );
}
