// The section "Fonts" of the properties dialog.
import { Type } from 'lucide-react';
import type { FontSummary } from '../../../../shared/operations/metadata';
import { plural } from '../../../../shared/plural';
import { EmptyState } from '../../../kit/messages';

const COLUMNS = ['Name', 'Type', 'Embedded', 'Subset'];
const yesOrNo = (value: boolean) => (value ? 'Yes' : 'No');

export function FontTable({ fonts, truncated }: { fonts: FontSummary[]; truncated: boolean }) {
  return (
    <section className="group" aria-label="Fonts">
      <h3 className="panel-title">
        Fonts{' '}
        <small className="muted">
          {plural(fonts.length, 'font')}
          {truncated && ', first 500 shown'}
        </small>
      </h3>
      {fonts.length === 0 ? (
        <EmptyState icon={Type}>No fonts are used.</EmptyState>
      ) : (
        // A tab stop, so that the keyboard can scroll it.
        <div className="box font-table" tabIndex={0}>
          <table>
            <thead>
              <tr>
                {COLUMNS.map(column => (
                  <th key={column}>{column}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {fonts.map(({ name, type, embedded, subset }, index) => (
                <tr key={index}>
                  <td>{name}</td>
                  <td>{type}</td>
                  <td>{yesOrNo(embedded)}</td>
                  <td>{yesOrNo(subset)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </section>
  );
}
