// The settings. Each change is stored at once, and the controls show what is stored.
import { useState } from 'react';
import { Queue } from '../../../shared/Queues';
import type { AppSettings } from '../../../shared/requests';
import { clampRecoveryInterval } from '../../../shared/settings';
import { useFrame } from '../../app/frameStore';
import { Dialog } from '../../kit/dialogs/Dialog';
import { errorText } from '../../kit/errorText';
import { Check, Field } from '../../kit/forms';
import { host } from '../../state/host';
import { recoveryIntervalChoices, recoveryIntervalLabel } from '../../state/recoveryInterval';
import { useApp } from '../../state/store';
import { toast } from '../../state/ui';
import { SpellingSettings } from '../../text-menu/SpellingSettings';
import { About } from './About';

const LONGEST_AUTHOR_NAME = 150;

export function SettingsDialog() {
  const { theme, defaultZoom, recoveryIntervalSeconds, enableJavaScript } = useApp(state => state.settings);
  const interval = clampRecoveryInterval(recoveryIntervalSeconds);
  return (
    <Dialog title="Settings" className="settings" onClose={() => useFrame.setState({ settingsOpen: false })}>
      <div className="body">
        <Field label="Appearance">
          <select
            autoFocus
            aria-label="Theme"
            value={theme}
            onChange={event => change({ theme: event.target.value as AppSettings['theme'] })}
          >
            <option value="light">Light</option>
            <option value="dark">Dark</option>
            <option value="system">System</option>
          </select>
        </Field>
        <Field label="Default zoom">
          <select
            value={defaultZoom}
            onChange={event => change({ defaultZoom: event.target.value as AppSettings['defaultZoom'] })}
          >
            {typeof defaultZoom === 'number' && (
              <option value={defaultZoom} disabled>
                {Math.round(defaultZoom * 100)}%
              </option>
            )}
            <option value="fit-width">Fit width</option>
            <option value="fit-page">Fit page</option>
            <option value="actual">Actual size</option>
          </select>
        </Field>
        <AuthorName />
        <Field label="Save a recovery copy every">
          <select
            aria-label="Recovery interval"
            value={interval}
            onChange={event => change({ recoveryIntervalSeconds: Number(event.target.value) })}
          >
            {recoveryIntervalChoices(interval).map(seconds => (
              <option key={seconds} value={seconds}>
                {recoveryIntervalLabel(seconds)}
              </option>
            ))}
          </select>
          <small>If Pellix PDF closes unexpectedly, it offers your unsaved work from the latest copy.</small>
        </Field>
        <Check
          label="Enable PDF JavaScript"
          help="Scripts inside PDF files are switched off by default."
          checked={enableJavaScript}
          onChange={enableJavaScript => change({ enableJavaScript })}
        />
        <SpellingSettings />
        <About />
      </div>
    </Dialog>
  );
}

function AuthorName() {
  const stored = useApp(state => state.settings.authorName);
  // Shown until its own answer has come: the answer to an earlier key would take the later letters away.
  const [typed, setTyped] = useState<{ name: string }>();

  async function type(name: string): Promise<void> {
    const edit = { name };
    setTyped(edit);
    await change({ authorName: name });
    setTyped(latest => (latest === edit ? undefined : latest));
  }

  return (
    <Field label="Author name">
      <input
        maxLength={LONGEST_AUTHOR_NAME}
        spellCheck={false}
        value={typed?.name ?? stored}
        onChange={event => type(event.target.value)}
      />
    </Field>
  );
}

const changes = new Queue();

/** One after another, so that the last answer is that of the last change. */
function change(patch: Partial<AppSettings>): Promise<void> {
  return changes
    .run(() => host.ctx.settings.set(patch))
    .catch(error => toast(`The setting was not changed: ${errorText(error)}`));
}
