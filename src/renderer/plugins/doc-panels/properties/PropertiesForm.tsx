// The dialog of a document's properties: four fields to describe it, and what else is known of it.
import { Fragment, useEffect, useRef, useState } from 'react';
import { changedFields, DESCRIPTION_FIELDS, INFO_KEYS, type Description } from '../../../../shared/description';
import type { DocumentProperties } from '../../../../shared/operations/metadata';
import type { SecurityStatus } from '../../../../shared/operations/security';
import { PRIORITY } from '../../../engine-client/priorities';
import type { PluginContext } from '../../../host/types';
import { DialogForm } from '../../../kit/dialogs/DialogForm';
import { errorText } from '../../../kit/errorText';
import { Field } from '../../../kit/forms';
import { Panel } from '../../../kit/groups';
import { queueOf } from '../../../state/engine';
import type { DocumentTab } from '../../../state/types';
import { FontTable } from './FontTable';
import { documentFacts } from './propertyTexts';
import './PropertiesForm.css';

const EMPTY: Description = { title: '', author: '', subject: '', keywords: '' };
/** Someone is waiting in front of the dialog, so it does not stand in line behind the thumbnails. */
const AT_ONCE = { priority: PRIORITY.outline };

interface FormProps {
  context: PluginContext;
  /** As it was when the dialog opened: the dialog does not follow later changes. */
  tab: DocumentTab;
  close(): void;
}

export function PropertiesForm({ context, tab, close }: FormProps) {
  const { docId } = tab.info;
  const form = useRef<HTMLFormElement>(null);
  const [loaded, setLoaded] = useState<{ properties: DocumentProperties; status: SecurityStatus }>();
  const [fields, setFields] = useState(EMPTY);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const canSave = loaded && !saving && changedFields(fields, loaded.properties).length > 0;

  useEffect(() => {
    async function load(): Promise<void> {
      const [properties, status] = await Promise.all([
        context.engine.call('metadata.get', { docId, pageIndex: tab.page }, AT_ONCE),
        context.engine.call('security.status', { docId }, AT_ONCE),
      ]);
      const { title, author, subject, keywords } = properties;
      setFields({ title, author, subject, keywords });
      setLoaded({ properties, status });
    }
    load().catch(failure => setError(errorText(failure)));
  }, [context, docId, tab.page]);

  // The fields were disabled when the dialog gave out the focus.
  useEffect(() => void (loaded && form.current!.querySelector('input')!.focus()), [loaded]);

  async function save(): Promise<void> {
    setSaving(true);
    try {
      await queueOf(docId).change(() => context.engine.call('metadata.set', { docId, fields }));
      context.ui.toast('Document properties updated. Save the document to keep them.');
      close();
    } catch (failure) {
      setError(errorText(failure));
      setSaving(false);
    }
  }

  return (
    <DialogForm
      ref={form}
      bodyClassName="document-properties"
      action="Save changes"
      disabled={!canSave}
      error={error}
      onAction={save}
      onClose={close}
    >
      <Panel title="Description">
        {DESCRIPTION_FIELDS.map(field => (
          <Field key={field} label={INFO_KEYS[field]}>
            <input
              dir="auto"
              disabled={!loaded}
              value={fields[field]}
              onChange={event => setFields({ ...fields, [field]: event.target.value })}
            />
          </Field>
        ))}
      </Panel>
      {loaded && <Facts facts={documentFacts(tab, loaded.properties, loaded.status)} />}
      {loaded && <FontTable fonts={loaded.properties.fonts} truncated={loaded.properties.fontsTruncated} />}
    </DialogForm>
  );
}

function Facts({ facts }: { facts: [term: string, value: string][] }) {
  return (
    <Panel title="Document">
      <dl className="field">
        {facts.map(([term, value]) => (
          <Fragment key={term}>
            <dt>{term}</dt>
            <dd>{value}</dd>
          </Fragment>
        ))}
      </dl>
    </Panel>
  );
}
