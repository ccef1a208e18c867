// Keeps a failure inside a plugin's component from taking the window with it.
import { TriangleAlert } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { Button } from './Button';
import { errorText } from './errorText';
import { EmptyState } from './messages';

interface PluginBoundaryProps {
  /** What the user knows the component as, such as a panel's title. */
  name: string;
  /** For what lies over a page: nothing is drawn in its place, and this gets the sentence that tells of the failure. */
  onFailure?(sentence: string): void;
  children: ReactNode;
}

/** Give it a `key` that changes with what it holds, or the next component inherits the failure. */
export class PluginBoundary extends Component<PluginBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown): void {
    this.props.onFailure?.(`${this.props.name} could not be shown (${errorText(error)}).`);
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    if (this.props.onFailure) return null;
    return (
      <EmptyState icon={TriangleAlert}>
        <p role="alert">{this.props.name} could not be shown.</p>
        <Button onClick={() => this.setState({ failed: false })}>Try again</Button>
      </EmptyState>
    );
  }
}
