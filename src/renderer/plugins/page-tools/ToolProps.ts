// What the dialog of every page tool is given.
import type { ToolRequest } from '../../services/pages/toolRequest';
import type { DocumentTab } from '../../state/types';

export interface ToolProps extends Pick<ToolRequest, 'at'> {
  tab: DocumentTab;
  /** Ends this dialog only: a tool that has been opened since stays. */
  close(): void;
}
